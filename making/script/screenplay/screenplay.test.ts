import { expect, test } from 'vitest'
import { scriptedTransport } from '@/common/models/testing'
import { BAKERY, sampleAnswer } from '@/platform/standins/llm/samples'
import { spineFor } from '../kinds'
import type { Outline } from '../outline'
import { DEFAULT_SCRIPT_BRIEF, parseEntities, storyboardFromModel } from '../storyboard'
import { askForScreenplay } from './ask'
import { beatSeconds } from './beats'
import { screenplayCheck } from './check'
import { askForFacts, spineContradictionFaults } from './facts'
import { beatsToGiveLines, mergeLines } from './missingLines'
import { placeIdFor, readScreenplay, type Screenplay, type ScreenplayBeat } from './records'
import { screenplayToSceneRows, storyboardToScreenplay } from './rows'

const [plan, written] = BAKERY.answers.map(({ answer }) => answer) as [Record<string, unknown>, object]
const entities = parseEntities(plan.entities, [])
const spine = spineFor('series')!
const outline = { title: 'T', logline: '', spine: plan.spine, rows: plan.scene_outline } as Outline
const options = {
  rows: outline.rows,
  entities,
  spine,
  targetSeconds: 60,
  spineValue: plan.spine,
  language: 'de',
}
const good = readScreenplay(written)

/** The same screenplay with one beat changed, by its number. */
const changed = (changes: Record<number, Partial<ScreenplayBeat>>): Screenplay => {
  let n = 0
  return {
    scenes: good.scenes.map((scene) => ({
      ...scene,
      beats: scene.beats.map((beat) => ({ ...beat, ...changes[++n] })),
    })),
  }
}
const line = (text: string, speaker = 'Toni', delivery: string[] = []) => ({
  speaker,
  text,
  tone: '',
  delivery,
})
const hush = { line: null, sound: 'silence', seconds: 4, sfx: '' }

test.each([
  ['is seen where a model forgot her', 'Toni', '', ['vera'], ['toni', 'vera'], undefined],
  ['is seen where a model says “none”', 'Toni', 'none', ['vera', 'toni'], ['vera', 'toni'], undefined],
  ['is only heard on the phone', 'Toni', 'the telephone', ['vera', 'toni'], ['vera'], 'the telephone'],
  ['is seen talking into it', 'Toni', 'the telephone', ['toni'], ['toni'], undefined],
  ['is only heard where no picture shows her', 'Lu', '', ['vera'], ['vera'], undefined],
])('who speaks %s', (_, speaker, off_screen, in_frame, seen, from) => {
  const cast = [...entities, { ...entities.find(({ id }) => id === 'toni')!, id: 'lu', name: 'Lu' }]
  const beats = [
    { action: 'x', in_frame: ['vera', 'toni'] },
    { action: 'x', in_frame, line: { speaker, text: '[whispers] Komm.', off_screen } },
  ]
  const beat = readScreenplay({ scenes: [{ beats }] }, cast).scenes[0]!.beats[1]!
  expect(beat.in_frame).toEqual(seen)
  expect(beat.line).toMatchObject({ text: 'Komm.', delivery: ['whispers'] })
  expect(beat.line!.off_screen).toBe(from)
})

test('a way takes its time, whatever a model gives it', () => {
  const [beat] = good.scenes[0]!.beats
  expect(beatSeconds({ ...beat!, action: 'Toni geht zum Fenster', seconds: 4 })).toBe(6)
  expect(beatSeconds({ ...beat!, seconds: 4 })).toBe(4)
})

test.each<[string, Screenplay, string[]]>([
  ['as it should be', good, []],
  ['without scenes', { scenes: [] }, ['"scenes" is empty']],
  [
    'that lacks a scene',
    { scenes: good.scenes.slice(0, 2) },
    ['2 scenes, but the outline has 3', 'No beat covers "hook"', 'Add about'],
  ],
  [
    'that opens on a line',
    changed({ 1: { line: line('Na?'), sound: 'speech' } }),
    ['opens on a line ("Na?")'],
  ],
  [
    'with a beat of two words',
    changed({ 4: { action: 'Toni wartet' } }),
    ['"action" must be at least 3 words of something we see.'],
  ],
  ['with a sound nobody knows', changed({ 4: { sound: 'Geräusch', sfx: 'ein Blatt raschelt' } }), []],
  ['with a line in a silent beat', changed({ 5: { sound: 'sfx' } }), []],
  [
    'with two actions at once',
    changed({ 4: { action: 'Toni dreht sich um und greift das Glas' } }),
    ['2 actions in one beat'],
  ],
  ['with a stranger in the frame', changed({ 4: { in_frame: ['toni', 'kurt'] } }), []],
  [
    'with a stranger who speaks',
    changed({
      5: {
        line: line(
          'Um sechs kommt der Käufer, ich will die Bäckerei heute verkaufen und dann schlafen.',
          'Kurt',
        ),
      },
    }),
    ['"Kurt" is not in the cast'],
  ],
  [
    'with an unknown manner',
    changed({
      2: {
        line: line('Vera, es ist vier Uhr früh. Für wen backst du eigentlich?', 'Toni', [
          '[worried]',
          'dramatic',
        ]),
      },
    }),
    [],
  ],
  [
    'in which nobody says a name',
    changed({ 3: { line: line('Für uns. Noch ein letztes Mal Vaters Brot.', 'Vera') } }),
    ["Nobody says Toni's name aloud"],
  ],
  [
    'that arrives out of order',
    changed({ 4: { covers: 'turn' }, 9: { covers: 'conflict' } }),
    ['The spine keys arrive out of order'],
  ],
])('a screenplay %s', (_, screenplay, faults) => {
  expect(screenplayCheck(screenplay, options).errors).toEqual(
    faults.map((fault) => expect.stringContaining(fault)),
  )
})

test('an episode that talks too little says which beats could speak', () => {
  const quiet = screenplayCheck(changed({ 3: hush, 7: hush }), options)
  expect(quiet.hard).toEqual([])
  expect(quiet.speech[0]).toMatch(/^8 of 14 beats have no line; at most 7 may\. .*give beat 3 a "line"/)
  const mute = screenplayCheck(changed({ 2: hush, 3: hush, 7: hush, 8: hush, 12: hush }), options)
  expect(mute.hard).toEqual([
    expect.stringMatching(/^11 of 14 beats/),
    'Only 1 character speaks. At least two must, and answer each other.',
  ])
})

test('silent beats get words, said by somebody who is there', () => {
  const quiet = changed({ 3: hush, 7: hush, 12: hush })
  const asked = beatsToGiveLines(quiet, { entities })
  expect(asked[0]).toEqual({ n: 3, speaker: 'vera' })
  const answer = {
    lines: [
      {
        beat: 3,
        speaker: 'Toni',
        text: 'Für uns, Toni.',
        tone: 'sehr leise, fast nur für sich selbst, traurig',
        delivery: 'quiet',
      },
      { beat: 3, speaker: 'Vera', text: 'Noch einmal.' },
      { beat: 1, speaker: 'Vera', text: 'Nicht gefragt.' },
    ],
  }
  const { screenplay, filled } = mergeLines(quiet, answer, { entities, asked })
  expect(filled).toEqual([3])
  expect(screenplay.scenes[0]!.beats[2]!.line).toEqual({
    speaker: 'Vera',
    text: 'Für uns, Toni.',
    tone: 'sehr leise, fast nur für sich',
    delivery: ['softly'],
  })
  expect(quiet.scenes[0]!.beats[2]!.line).toBeNull()
})

test('the first picture of a first episode carries the prologue, every other beat its own', () => {
  const rows = screenplayToSceneRows(good, {
    rows: outline.rows,
    entities,
    prologue: 'Es war einmal eine Bäckerei.',
  })
  const [first, second] = rows[0]!.narration
  expect(first).toMatchObject({
    speaker: 'narrator',
    text: 'Es war einmal eine Bäckerei.',
    in_frame: ['vera', 'toni', 'dough'],
  })
  expect(second).toMatchObject({ speaker: 'toni', kind: 'speech', delivery: ['tired'] })
  expect(rows[2]!.narration[2]).toMatchObject({
    kind: 'beat',
    speaker: null,
    beat_seconds: 4,
    sfx: 'ein Schloss schnappt zweimal',
  })
  expect(rows.map(({ narration }) => narration.map(({ pause_after_ms }) => pause_after_ms).join())).toEqual([
    '300,300,300,300,900',
    '300,300,300,300,900',
    '300,300,300,900',
  ])
  expect(placeIdFor('Backstube', entities)).toBe('bakery')
})

test('a finished script reads as its screenplay again', () => {
  const scenes = screenplayToSceneRows(good, { rows: outline.rows, entities }).map((row) => ({
    ...row,
    narration: row.narration.map((one) => ({ ...one, shot: { action: 'x' } })),
  }))
  const { storyboard } = storyboardFromModel({ entities: plan.entities, scenes })
  const again = storyboardToScreenplay(storyboard!)
  expect(again.scenes.map(({ beats }) => beats)).toEqual(
    good.scenes.map(({ beats }) => beats.map((beat) => ({ ...beat, covers: beat.covers }))),
  )
})

test('a long episode gets the room that it needs, from models that have it', async () => {
  const { transport, requests } = scriptedTransport(({ max_tokens = 0 }) =>
    max_tokens > 4096 ? { ok: false, status: 400, error: 'max_tokens' } : written,
  )
  const checks = { flowCheck: false, factsCheck: false, attempts: 1 }
  const answer = await askForScreenplay({ ...question, ...checks, transport, targetSeconds: 180 })
  expect(requests.slice(0, 2).map(({ max_tokens }) => max_tokens)).toEqual([7200, 4096])
  expect(answer.screenplay.scenes).toHaveLength(3)
})

test('a contradiction needs a beat and a reason', () => {
  const contradictions = [
    { beat: 9, why: 'Toni has burnt it.' },
    { beat: 0, why: 'x' },
    { beat: 99, why: 'x' },
    { beat: 2 },
  ]
  expect(spineContradictionFaults({ contradictions }, good)).toEqual([
    'The beat "Vera wirft den Vertrag ins Feuer" contradicts the spine: Toni has burnt it. Change the beat, not the spine.',
  ])
})

test.each([
  ['in a first episode', 1, [], []],
  [
    'in a first episode that hides it',
    1,
    ['Vera'],
    [expect.stringMatching(/^Nothing shows what Vera is after/)],
  ],
  ['in a later one', 2, ['Vera'], []],
])(
  'whoever judges the facts says whether people show what they want: %s',
  async (_, episodeNo, hidden, faults) => {
    const { transport, requests } = scriptedTransport(() => ({ contradictions: [], hidden }))
    const asked = { transport, screenplay: good, spine: plan.spine, entities, episodeNo }
    expect(await askForFacts(asked)).toEqual(faults)
    expect(String(requests[0]!.messages[1]!.content).includes('"hidden"')).toBe(episodeNo === 1)
  },
)

const question = {
  brief: { ...DEFAULT_SCRIPT_BRIEF, ...BAKERY.brief },
  outline,
  entities,
  spine,
  targetSeconds: 60,
  maxPlaces: 2,
}
const breaks = (count: number) => ({
  breaks: Array.from({ length: count }, (_, index) => ({ sentence: index + 2, why: 'kein Bezug' })),
})

test.each([
  ['gets better', [3, 2, 0], good, 2, 0],
  ['stays as weak', [3, 3], good, 1, 3],
  ['loses its words', [3], changed({ 2: hush, 3: hush, 5: hush, 7: hush }), 1, 3],
])(
  'a screenplay that the judge objects to is rewritten while it %s',
  async (_, objections, next, rounds, left) => {
    const judged = [...objections]
    const progress: number[] = []
    const { transport } = scriptedTransport((request) => {
      const asked = String(request.messages[1]!.content)
      if (asked.includes('THE LINES, in order:')) return breaks(judged.shift()!)
      if (asked.includes('THE PREVIOUS DRAFT:')) return next
      return sampleAnswer(BAKERY, request)!
    })
    const answer = await askForScreenplay({
      ...question,
      transport,
      onRepair: (_round, count) => progress.push(count),
    })
    expect(answer.repairRounds).toBe(rounds)
    expect(answer.faults).toHaveLength(left)
    expect(answer.screenplay).toEqual(good)
    expect(progress).toEqual(objections.filter((count) => count > 0).slice(0, rounds))
  },
)
