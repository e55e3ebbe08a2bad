import { afterEach, expect, test, vi } from 'vitest'
import type { ReviewAnswer, ReviewCard } from '@/making/chat/messages'
import { acquireRunLane } from '@/making/generation'
import { cancelError, type QwenTransport } from '@/making/model'
import { runSteps } from '@/making/runs'
import { allLines, allShots, mapShots, parseEntities, storyboardFromModel } from '@/making/script'
import { DEFAULT_AUTO_BRIEF } from '../brief'
import { withPlaces } from '../chat/steps'
import type { AutoDeps, AutoStep } from '../deps'
import { createManifest } from '../manifest'
import type { AutoVideoManifest, LineAsset } from '../records'
import { normaliseRoomPlan } from '../rooms/normalise'
import { reviewScript, reviewSheets } from '../steps/reviews'
import { COURT } from '../testing'
import { readNote } from './readNote'
import { otherVoice } from './voices'
import type { VoiceWish } from './voiceWish'

afterEach(() => vi.unstubAllGlobals())

const anna = parseEntities([{ id: 'anna', kind: 'character', name: 'Anna', descriptor: 'a queen' }], [])[0]!

// Each row gives the note, the change to the picture and the wish for the voice, with null for the
// side that it leaves alone. An empty wish still means another voice, only without a direction.
// "Zu tief" asks for the opposite, a higher one, and "kalt" must not be read as "alt".
test.each<[string, string | null, Partial<VoiceWish> | null]>([
  ['Stimme tiefer', null, { pitch: 'low' }],
  ['Ihre Stimme ist zu tief', null, { pitch: 'high' }],
  ['nur die Stimme klingt zu jung', null, { age: 'old' }],
  ['Klingt zu alt', null, { age: 'young' }],
  ['Klingt kalt', null, {}],
  ['Spricht zu schnell', null, { pace: 'slow' }],
  ['Andere Stimme', null, {}],
  ['Man versteht ihre Stimme kaum', null, {}],
  ['Stimme soll nicht so weiblich klingen', null, {}],
  ['Stimme: sie ist eine Frau!', null, { gender: 'female' }],
  ['rotes Kleid, und die Stimme ist zu hoch', 'rotes Kleid', { pitch: 'low' }],
  ['Stimme gut, Jacke rot statt blau', 'Jacke rot statt blau', null],
  ['Stimmen die Farben?', 'Stimmen die Farben?', null],
  ['älter', 'älter', null],
  ['rote Haare', 'rote Haare', null],
])('without a model "%s" changes %s and %o', async (note, change, wish) => {
  const { picture, voice } = await readNote(anna, note, null)
  expect(picture?.change ?? null).toBe(change)
  // A null wish has to stay null; otherwise the words are there in addition to exactly the listed
  // properties.
  expect(voice).toEqual(wish && { words: expect.any(String), ...wish })
})

test('a model that reads the note says what changes', async () => {
  // "any" is not one of the ages that a wish knows, so it has to be missing from the result.
  const answer = { picture: null, voice: { words: 'a warm voice', pitch: 'high', age: 'any' } }
  const read = await readNote(anna, 'Ihr Ton gefällt mir nicht', async () => answer)
  expect(read).toEqual({ picture: null, voice: { words: 'a warm voice', pitch: 'high' } })
  const looks = { descriptor: 'a queen', wardrobe: 'a red dress', must: ['the red dress'] }
  const change = 'a red dress, no sword'
  // Three ways to say nothing are told apart here: "none" empties the gear, while an empty
  // lighting and an empty list of anchors are left out and so change nothing.
  const dressed = await readNote(anna, 'Rotes Kleid, kein Schwert', async () => ({
    picture: { change, ...looks, gear: 'none', lighting: '', anchors: [], shows: 'other' },
  }))
  expect(dressed.picture).toEqual({ change, looks: { ...looks, gear: '' }, isOther: true })
})

const voice = (id: string, gender: string, age = 'adult', provider = 'chatterbox') => ({
  id,
  gender,
  age,
  provider,
})
// The wanted voice comes from the same provider if that has a fitting one. Only the male voice
// makes it change, as chatterbox has none in this catalogue.
test.each<[Partial<VoiceWish>, string, string?]>([
  [{ pitch: 'low' }, 'old'],
  [{ age: 'young' }, 'young'],
  [{ gender: 'male' }, 'man', 'kokoro'],
])('a voice that shall be %o is the %s one', (wish, expected, provider = 'chatterbox') => {
  // Voices that fit but must not win stand before the expected ones: "had" was tried already, and
  // "paid" and "paidMan" belong to another provider than the one expected. Taking simply the first
  // match would fail.
  const catalogue = [
    voice('now', 'female'),
    voice('had', 'female', 'old'),
    voice('paid', 'female', 'old', 'elevenlabs'),
    voice('paidMan', 'male', 'old', 'elevenlabs'),
    voice('young', 'female', 'young'),
    voice('old', 'female', 'old'),
    voice('man', 'male', 'adult', 'kokoro'),
  ]
  // The speed belongs to the character and not to the voice, so 0.9 has to survive the change.
  const voices = { anna: { voiceId: 'now', provider: 'chatterbox', speed: 0.9 } }
  const character = { id: 'anna', voice: 'female' }
  const said = { words: '', ...wish }
  const other = otherVoice({ character, voices, catalogue, wish: said, tried: ['had'] })
  expect(other).toEqual({ voiceId: expected, provider, speed: 0.9 })
})

const brief = {
  ...DEFAULT_AUTO_BRIEF,
  prompt: 'Hof',
  pipeline: 'advanced' as const,
  speechSource: 'recorded' as const,
}

/**
 * Builds a film on which all the work before the reviews is done: one scene with two lines, two
 * pictures that show both people, a voice for each, a file for each line and a sketch for each
 * picture. The ids come out as sc1_l1, sc1_l2, sc1_s1 and sc1_s2, and the tests rely on them. Each
 * call returns a new film, so a test may change its own.
 */
function planned(): AutoVideoManifest {
  const say = (speaker: string, text: string) => ({ speaker, text })
  const { storyboard } = storyboardFromModel(
    {
      ...COURT,
      scenes: [
        {
          id: 'sc1',
          environment_id: 'saal',
          narration: [say('anna', 'Wer ist da?'), say('bote', 'Nur ich, Hoheit.')],
          shots: [1, 2].map((sentence) => ({
            sentence,
            action: `Person ${sentence} speaks`,
            entity_ids: ['anna', 'bote'],
          })),
        },
      ],
    },
    { brief },
  )
  const layouts = { saal: normaliseRoomPlan({ people: [{ id: 'anna' }, { id: 'bote' }] }) }
  const lines = allLines(storyboard!).map(({ id, speaker, text }) => {
    const file = `/p/${id}.wav`
    return [id, { mediaId: id, url: file, path: file, speaker, text } as LineAsset]
  })
  return {
    ...createManifest({ runId: 'r', brief, storyboard: { ...storyboard!, layouts } }),
    engineId: 'ltx-2.5-local',
    imageEngineId: 'comfy:qwen-image-2.1-turbo',
    assets: { shots: {}, sfx: {}, lines: Object.fromEntries(lines) },
    voices: { anna: { voiceId: 'a', provider: 'piper' }, bote: { voiceId: 'b', provider: 'piper' } },
    sketchFiles: Object.fromEntries(
      allShots(storyboard!).map(({ id }) => [id, { video: `/p/${id}.mp4`, first: null, frames: 48 }]),
    ),
  }
}

/** A run from its speech to the second release, with a user who answers in turn. */
async function review(
  answers: ReviewAnswer[],
  { replies = [] as object[], speaksInClip = false, saved = [] as AutoVideoManifest[], run = planned() } = {},
) {
  // Changes the run that was passed in, before the steps see it.
  if (speaksInClip) run.brief = { ...run.brief, speechSource: 'clip', videoTypeId: 'series' }
  vi.stubGlobal('URL', Object.assign(URL, { createObjectURL: () => 'blob:x', revokeObjectURL() {} }))
  const done: string[] = []
  const cards: ReviewCard[] = []
  const free: number[] = []
  const step = (id: string): AutoStep => ({
    id,
    label: () => id,
    async run({ redrawSheets = [] }) {
      // Logs the step together with the sheets it was told to draw again: "sheets" is a full pass,
      // "sheets saal" redraws that one alone.
      done.push([id, ...redrawSheets].join(' '))
      if (id === 'rooms') return { layoutPlans: { saal: '/p/saal.png' } }
      // Clears the list of sheets to redraw once they count as drawn, so the next pass does not
      // log them again.
      return id === 'sheets' ? { redrawSheets: [] } : {}
    },
  })
  const speak = vi.fn(async (_: string, __: object) => new Blob(['x']))
  const asked: string[] = []
  const told: (string | undefined)[] = []
  const qwen: QwenTransport = {
    async chatBlocking({ messages }) {
      // What the pictures show is read in German.
      if (String(messages[0]?.content).includes('plain German')) return { ok: true, fullText: '{}' } as never
      // Requests for the German texts are answered above this line, so they neither use up a reply
      // nor show up in `asked`.
      asked.push(String(messages[1]?.content))
      // When the replies run out, the model answers with an empty object, which readNote treats as
      // no answer at all.
      const reply = replies.shift() ?? {}
      // An error among the replies is thrown from within the request; with cancelError() a test
      // stops the run at exactly that point.
      if (reply instanceof Error) throw reply
      return { ok: true, fullText: JSON.stringify(reply) } as never
    },
    cancelBlocking: async () => ({ ok: true }) as never,
  }
  const deps = {
    projectPath: '/p',
    tell: ({ message }: { message?: string }) => void told.push(message),
    fs: null,
    qwen,
    tts: { speak, preflight: async () => ({}) },
    voiceCatalogue: [],
    persist: async () => ({ mediaId: 'm', url: '/p/new.wav', path: '/p/new.wav', duration: 1 }),
    hasKey: () => false,
    async awaitReview(card: ReviewCard) {
      cards.push(card)
      // Somebody else queues for the lane while the card is open. Nobody ahead of them means that
      // the run under review has given the lane up; abandon() leaves the queue again, so that the
      // run can go on.
      const other = acquireRunLane()
      free.push(other.ahead)
      other.abandon()
      // Without a further answer the card returns null, which askForReview turns into a cancelled
      // run.
      return answers.shift() ?? null
    },
  } as unknown as AutoDeps
  const { state } = await runSteps<AutoVideoManifest, AutoDeps>({
    steps: [step('speech'), step('rooms'), step('sheets'), reviewSheets, reviewScript],
    state: run,
    world: deps,
    signal: new AbortController().signal,
    // Every stored state is collected, so that a test can go on from one of them like a film that
    // was stopped there.
    save: async (now) => saved.push(now),
    approve: async () => true,
    enterLane: acquireRunLane,
  })
  return { state, done, cards, speak, free, asked, told }
}

const released: ReviewAnswer = { approved: true, flags: [] }
/**
 * The moment is left out entirely unless one is given, as only notes at a scene carry it here.
 */
const marked = (itemId: string, note: string, atS?: number): ReviewAnswer => ({
  approved: false,
  flags: [{ itemId, note, ...(atS !== undefined && { atS }) }],
})

test('another voice is one request and no picture; released, her lines are spoken in it', async () => {
  const { state, done, cards, speak, free, told } = await review([
    marked('sheet:anna', 'Stimme tiefer'),
    released,
    released,
  ])
  // The one request is for the sample on the next card. The lines of the film are not spoken while
  // the user is still choosing.
  expect(speak).toHaveBeenCalledTimes(1)
  expect(speak.mock.calls[0]).toMatchObject(['Wer ist da?', { provider: 'piper', retakeRound: 1 }])
  // The second pass comes after the sheets are released, because Anna's files no longer fit her
  // voice.
  expect(done).toEqual(['speech', 'rooms', 'sheets', 'speech', 'rooms', 'sheets'])
  expect(Object.values(state.assets.lines).map(({ speaker }) => speaker)).toEqual(['bote'])
  // The catalogue is empty, so she keeps voice "a", and the round of the retake is what makes it
  // sound different.
  expect(state.voices!.anna).toMatchObject({ voiceId: 'a', retakeRound: 1 })
  expect(told).toContainEqual(expect.stringMatching(/^Für Anna ist keine andere Stimme da/))
  // Rounds are counted for each stage by itself: the script starts at 1 although the sheets were
  // shown twice.
  expect(cards.map(({ stage, round }) => [stage, round])).toEqual([
    ['sheets', 1],
    ['sheets', 2],
    ['script', 1],
  ])
  // What the film itself says is heard at first.
  expect(cards[0]!.items[0]!.audio).toMatchObject({ url: expect.stringContaining('.wav') })
  expect(cards[1]!.items.map(({ id, changed }) => [id, changed ?? false])).toEqual([
    ['sheet:anna', true],
    ['sheet:bote', false],
    ['sheet:saal', false],
    ['missing', false],
  ])
  // Others could work while the user looked.
  expect(free).toEqual([0, 0, 0])
})

test('only marked sheets are drawn again, after all that was said of them', async () => {
  const { state, done, speak } = await review(
    [marked('sheet:saal', 'heller'), marked('sheet:saal', 'mehr Gold'), released, released],
    { replies: [{ picture: { change: 'brighter', descriptor: 'bright hall' }, voice: null }] },
  )
  // A mark at a sheet repeats only the drawing of that sheet; speech and rooms are not run again.
  expect(done).toEqual(['speech', 'rooms', 'sheets', 'sheets saal', 'sheets saal'])
  // Only the latest note is kept here; the earlier one lives on in the descriptor, which is
  // checked below.
  expect(state.notes!.sheets).toEqual({ saal: 'mehr Gold' })
  // Pictures and clips are told it in words, too, also where no model could rewrite these.
  const { descriptor } = state.storyboard!.entities.find(({ id }) => id === 'saal')!
  // The first note was rewritten by the model. The second found no reply left, so it is appended
  // to what the first one made of the descriptor.
  expect(descriptor).toBe('bright hall; corrected: mehr Gold')
  expect(speak).not.toHaveBeenCalled()
})

test('who gets another dress wears it under the coat, and no more what the last episode left', async () => {
  const run = planned()
  // The cape comes from the end of the last episode and is written into the state of both
  // pictures, so the test can see whether it is cleared everywhere.
  const worn = { posture: 'standing' as const, near: '', holding: [], note: '', wears: 'grey cape' }
  const state = { start: { anna: worn }, end: { anna: worn }, changes: [] }
  run.storyboard = {
    ...mapShots(run.storyboard!, (shot) => ({ ...shot, state })),
    entities: run.storyboard!.entities.map((entity) =>
      entity.id === 'anna' ? { ...entity, wardrobe: 'white dress', leftAs: 'grey cape' } : entity,
    ),
  }
  const [first] = allShots(run.storyboard)
  // The first reply reads the note, the second answers the continuity pass that the new dress sets
  // off. It says "dress" only, which has to be resolved to the blue one.
  const replies = [
    { picture: { change: 'a blue dress', wardrobe: 'blue dress' }, voice: null },
    { shots: [{ id: first!.id, end: { anna: { puts_on: 'green coat', keeps_on: 'dress' } } }] },
  ]
  const { state: made } = await review([marked('sheet:anna', 'blaues Kleid'), released, released], {
    run,
    replies,
  })
  // What is put on at the end of the first picture is worn at the start of the second, with the
  // outer garment named first.
  const states = allShots(made.storyboard!).map((shot) => shot.state!.start.anna?.wears)
  expect(states).toEqual([undefined, 'green coat, blue dress'])
})

test('a sheet that could not be drawn is drawn when it is marked, whatever is written there', async () => {
  const run = { ...planned(), sheetFailures: { saal: 'Zeitüberschreitung' } }
  const answers = [marked('sheet:saal', 'Bitte noch einmal'), released, released]
  // The model finds nothing to change in the picture or the voice, yet the sheet is drawn, because
  // the last attempt had failed.
  const { done } = await review(answers, { run, replies: [{ picture: null, voice: null }] })
  expect(done.at(-1)).toBe('sheets saal')
})

test('who is deleted neither speaks nor stands anywhere any more', async () => {
  // The herald's line keeps its id and goes to Anna, so the scene still has two lines after he is
  // gone.
  const line = { id: 'sc1_l2', speaker: 'anna', kind: 'speech', text: 'Niemand.' }
  // Approval and deletion come in one answer. The sheets are not shown a second time, so one more
  // answer is enough, for the script.
  const answer = { ...released, deleted: ['sheet:bote'] }
  const { state, done } = await review([answer, released], { replies: [{ lines: [line] }] })
  const { entities, scenes, layouts } = state.storyboard!
  expect(entities.map(({ id }) => id)).toEqual(['anna', 'saal'])
  expect(scenes[0]!.narration.map(({ speaker, text }) => [speaker, text])).toEqual([
    ['anna', 'Wer ist da?'],
    ['anna', 'Niemand.'],
  ])
  expect(scenes[0]!.shots.flatMap(({ entityIds }) => entityIds)).not.toContain('bote')
  expect(layouts!.saal!.people.map(({ id }) => id)).toEqual(['anna'])
  // Speech, rooms and sheets run once more after the deletion, before the script is shown.
  expect(done).toEqual(['speech', 'rooms', 'sheets', 'speech', 'rooms', 'sheets'])
})

test('who gets a line, or a picture, by a note is seen there instead', async () => {
  const run = planned()
  // Takes the herald out of both pictures, so that he can only get there through the note.
  for (const shot of allShots(run.storyboard!)) shot.entityIds = ['anna', 'saal']
  const line = { id: 'sc1_l1', speaker: 'bote', kind: 'speech', text: 'Wer ist da?' }
  // "niemand" is no entity of the film and has to be dropped. The place is not named in `seen`,
  // but it stays in the picture.
  const shot = { id: 'sc1_s2', action: 'The herald opens the door', seen: ['bote', 'niemand'] }
  const answers = [released, marked('line:sc1:sc1_l1', 'Das soll der Bote sagen'), released]
  const { state } = await review(answers, { run, replies: [{ lines: [line], shots: [shot] }] })
  expect(allShots(state.storyboard!).map(({ entityIds }) => entityIds)).toEqual([
    ['bote', 'saal'],
    ['bote', 'saal'],
  ])
})

test('a picture that is written anew ends, looks and sounds as it does now, and a nearer one stays else', async () => {
  const run = planned()
  const before = {
    sfx: 'a creaking door',
    proves: 'the open door',
    expression: 'smiling',
    framing: 'wide' as const,
  }
  // Both pictures start out the same, so the differences at the end come from the reply alone.
  for (const shot of allShots(run.storyboard!)) {
    Object.assign(shot, before)
    shot.continuity.lastFrameHint = 'Anna at the door'
    run.assets.sfx[shot.id] = { mediaId: shot.id, url: '', path: '' } as never
  }
  // The first picture gets a new action, the second only a nearer framing. A new action makes the
  // old sound, proof and ending obsolete; a new framing leaves them alone.
  const shots = [
    { id: 'sc1_s1', action: 'Anna sleeps', ends_with: 'Anna asleep', expression: 'calm' },
    { id: 'sc1_s2', framing: 'close' },
  ]
  const answers = [released, marked('shot:sc1:sc1_s1', 'Sie soll schlafen'), released]
  const { state } = await review(answers, { run, replies: [{ shots }] })
  const [first, second] = allShots(state.storyboard!)
  expect(first).toMatchObject({ action: 'Anna sleeps', proves: '', sfx: null, expression: 'calm' })
  expect(first!.continuity.lastFrameHint).toBe('Anna asleep')
  expect(second).toMatchObject({ ...before, framing: 'close', action: 'Person 2 speaks' })
  expect(second!.continuity.lastFrameHint).toBe('Anna at the door')
  // The sound file goes along with the sound effect that it was made for, and the one of the
  // second picture is kept.
  expect(Object.keys(state.assets.sfx)).toEqual(['sc1_s2'])
})

// Each row lists what the model cuts, the lines and the pictures that should be left, and the
// pictures that it rewrites in the same answer. A picture goes with its sentence unless it shows
// something else from now on. Cutting a picture whose sentence stays, or cutting the whole film,
// has no effect.
test.each([
  ['a sentence with its picture', ['sc1_l1'], ['sc1_l2'], ['sc1_s2']],
  ['a sentence whose picture shows something else', ['sc1_l1'], ['sc1_l2'], ['sc1_s1', 'sc1_s2'], ['sc1_s1']],
  ['no picture whose sentence stays', ['sc1_s1'], ['sc1_l1', 'sc1_l2'], ['sc1_s1', 'sc1_s2']],
  ['no whole film', ['sc1_l1', 'sc1_l2'], ['sc1_l1', 'sc1_l2'], ['sc1_s1', 'sc1_s2']],
])('“Weglassen” at a sentence or picture takes out %s', async (_, cut, lines, pictures, other = []) => {
  const shots = other.map((id: string) => ({ id, action: 'Rain falls' }))
  const answers = [released, marked('line:sc1:sc1_l1', 'Weglassen'), released]
  const { state } = await review(answers, { replies: [{ cut, shots }] })
  expect(allLines(state.storyboard!).map(({ id }) => id)).toEqual(lines)
  expect(allShots(state.storyboard!).map(({ id }) => id)).toEqual(pictures)
  // Failures call them as the next card does.
  const names = pictures.map((id) => withPlaces(`Shot ${id}`, state.storyboard))
  expect(names).toEqual(pictures.map((_, at) => `Szene 1, Bild ${at + 1}`))
})

test('a thing that is deleted is taken out of the words, and one that was missing comes into the pictures', async () => {
  const run = planned()
  const [anna] = run.storyboard!.entities
  run.storyboard!.entities.push({ ...anna!, id: 'axt', kind: 'object', name: 'Axt' })
  // The axe is in no picture. Being named in this line is the only reason for the scene to be
  // rewritten.
  run.storyboard!.scenes[0]!.narration[0]!.text = 'Wo ist die Axt?'
  const line = { id: 'sc1_l1', speaker: 'anna', kind: 'speech', text: 'Wo ist er?' }
  const dog = { kind: 'character', name: 'Hund', descriptor: 'a grey dog', shots: ['sc1_s2'] }
  const answers = [{ ...marked('missing', 'Der Hund fehlt'), deleted: ['sheet:axt'] }, released, released]
  // The deletion is carried out before the note about what is missing, so the reply with the new
  // line has to come first.
  const { state, asked } = await review(answers, { run, replies: [{ lines: [line] }, { add: [dog] }] })
  // The note is sent inside JSON, where its quotation marks are escaped; hence the backslash
  // before the second one.
  expect(asked[0]).toContain('"Axt\\" is not in this film any more')
  expect(state.storyboard!.scenes[0]!.narration[0]!.text).toBe('Wo ist er?')
  // The dog gets its id from its name and appears only in the picture that the model lists for it.
  expect(allShots(state.storyboard!).map(({ entityIds }) => entityIds.includes('hund'))).toEqual([
    false,
    true,
  ])
})

test('whose name only holds that of somebody deleted is still spoken of', async () => {
  const run = planned()
  const [, bote] = run.storyboard!.entities
  // Two people now have the same name, and the line holds it only as part of "Hanna".
  bote!.name = 'Anna'
  run.storyboard!.scenes[0]!.narration[0]!.text = 'Wo ist Hanna?'
  const answers = [{ ...released, deleted: ['sheet:bote'] }, released]
  const { asked } = await review(answers, { run, replies: [{ lines: [] }] })
  // Without a note.
  expect(asked[0]).toMatch(/Wo ist Hanna\?"\s*}/)
})

test('a run that ends while somebody is being taken out asks again', async () => {
  const saved: AutoVideoManifest[] = []
  const answer = { ...released, deleted: ['sheet:bote'] }
  await expect(review([answer], { replies: [cancelError()], saved })).rejects.toThrow()
  // The answer itself is stored before anything is done about it, but the stage counts as released
  // only after the work, so the next start shows the card again.
  expect(saved.at(-1)!.reviews).toHaveLength(1)
  expect(saved.at(-1)!.approved?.sheets).toBeUndefined()
})

test.each([
  ['a sheet', [marked('sheet:anna', 'Rotes Kleid')]],
  ['a sentence', [released, marked('line:sc1:sc1_l1', 'Kürzer')]],
])('a film that is stopped while a note at %s is read says that it may be missing', async (_, answers) => {
  const saved: AutoVideoManifest[] = []
  // The error comes while the first note is being read: the answer is already stored, and nothing
  // has been changed yet.
  await expect(review(answers, { replies: [cancelError()], saved })).rejects.toThrow()
  // Goes on from the last stored state, as a restarted film would, and is then released without
  // further notes.
  const { told } = await review([released, released], { run: saved.at(-1)! })
  expect(told).toContainEqual(expect.stringContaining('gestoppt'))
})

test('a film that is stopped while notes are followed speaks what has changed before it is released', async () => {
  const saved: AutoVideoManifest[] = []
  const line = { id: 'sc1_l1', speaker: 'anna', kind: 'speech', text: 'Wer da?' }
  const answers = [released, marked('line:sc1:sc1_l1', 'Kürzer'), released]
  const { state } = await review(answers, { saved, replies: [{ lines: [line] }] })
  expect(state.isHalfRevised).toBe(false)
  // The last state that is still marked as half revised: the new sentence is in the script, its
  // old recording is gone and no new one exists.
  const left = saved.findLast(({ isHalfRevised }) => isHalfRevised)!
  expect(Object.keys(left.assets.lines)).toEqual(['sc1_l2'])
  const { done, cards, told } = await review([released], { run: left })
  // The first three are the normal way to the reviews, the others the pass that is owed for the
  // half-finished changes before the script can be shown.
  expect(done).toEqual(['speech', 'rooms', 'sheets', 'speech', 'rooms', 'sheets'])
  // The sheets were released before the stop and are not shown again.
  expect(cards.map(({ stage }) => stage)).toEqual(['script'])
  expect(told).toContainEqual(expect.stringContaining('gestoppt'))
})

test('a marked moment changes the room of its shot, a marked sentence is written anew', async () => {
  // The sketches take up 0 to 2 and 2 to 4 seconds, so the mark at 2.5 belongs to the second
  // picture, sc1_s2.
  const words = { lines: [{ id: 'sc1_l1', speaker: 'anna', kind: 'speech', text: 'Tritt ein!' }] }
  const camera = { pos: [0, 1.5, 1], lookAt: [0, 1.5, 4] }
  const { state, done, cards, asked } = await review(
    // Each sketch is two seconds long.
    [released, marked('scene:sc1', 'näher', 2.5), marked('line:sc1:sc1_l1', 'freundlicher'), released],
    { replies: [{ layout: null, shot: { camera } }, words] },
  )
  expect(asked[0]).toContain("THE DIRECTOR'S NOTE: näher")
  // The reply names no focal length; the 35 is filled in when the camera is read.
  expect(state.layoutOverrides).toEqual({ sc1_s2: { camera: { ...camera, focalMm: 35 } } })
  expect(state.sketchFiles).toEqual({})
  expect(state.storyboard!.scenes[0]!.narration[0]!.text).toBe('Tritt ein!')
  expect(Object.keys(state.assets.lines)).toEqual(['sc1_l2'])
  const changed = cards.map(({ items }) => items.filter((item) => item.changed).map(({ id }) => id))
  // Leaves out the card of the sheets. Of the three cards of the script, only the last marks
  // something: a new camera is not shown as a changed item, a new sentence is.
  expect(changed.slice(1)).toEqual([[], [], ['line:sc1:sc1_l1']])
  // After the note at the scene the run goes back to the rooms only; after the new sentence it
  // goes back to speech.
  expect(done).toEqual(['speech', 'rooms', 'sheets', 'rooms', 'sheets', 'speech', 'rooms', 'sheets'])
})

// Beside the reply, each row gives the item marked as changed on the last card and the number of
// sketches left. A new width throws away both, whereas an empty reply keeps both.
test.each([
  [
    'its floor plan is new and its sketches are drawn anew',
    { layout: { room: { width: 7 } } },
    'plan:saal',
    0,
  ],
  ['nothing is new or drawn anew where the model has changed nothing', {}, undefined, 2],
])('of a marked room %s', async (_, reply, expected, sketches) => {
  const answers = [released, marked('plan:saal', 'breiter'), released]
  const { cards, state } = await review(answers, { replies: [reply] })
  expect(cards.at(-1)!.items.find(({ changed }) => changed)?.id).toBe(expected)
  expect(Object.keys(state.sketchFiles!)).toHaveLength(sketches)
})

test('nobody comes into a corrected room who is never seen there', async () => {
  const run = planned()
  const [anna] = run.storyboard!.entities
  // The guard belongs to the film but is in no picture, so she must not turn up in the plan.
  run.storyboard!.entities.push({ ...anna!, id: 'wache', name: 'Wache' })
  // The reply speaks of Anna alone. The herald is seen in the scene and has to stay in the room
  // even so.
  const layout = { people: [{ id: 'anna', pos: [1, 2] }] }
  const answers = [released, marked('scene:sc1', 'Anna nach rechts'), released]
  const { state } = await review(answers, { run, replies: [{ layout, shot: null }] })
  expect(state.storyboard!.layouts!.saal!.people.map(({ id }) => id)).toEqual(['anna', 'bote'])
})

test('nobody is recorded anew whose clips speak by themselves', async () => {
  const { state, speak } = await review([marked('sheet:anna', 'Stimme tiefer'), released, released], {
    speaksInClip: true,
  })
  expect(speak).not.toHaveBeenCalled()
  // The wish is kept as a note, in the user's own words since no model read it, instead of leading
  // to a new recording.
  expect(state.notes!.voices!.anna).toMatchObject({ words: 'Stimme tiefer' })
})
