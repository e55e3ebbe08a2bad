/*
 * Checks what `generate_video` orders, by looking at the prompt and brief that reach a fake
 * `ctl.startChild`; no film is made. A test says what was read of the request, what the project
 * holds and, where a film was stopped before, which run lies on a disk kept in memory. Such a film
 * is set up in a fixed order: the auto run starts, gets its `autoRunId` and finishes as stopped,
 * then the standard run starts. `filmTools` finds the old order through that chat record, so the
 * record and the disk have to name the same run.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { clip, project, track } from '@/common/editing/testing'
import type { TimelineClip } from '@/common/project'
import { type AutoBrief, type AutoVideoManifest, changeAutoBrief, chooseForNextFilm } from '@/making/auto'
import { finishChatRun, getChatRun, patchChatRun, planRunContinue, startChatRun } from '@/making/chat/records'
import { storeChatType, upsertChatMessages } from '@/making/chat/storage'
import { stubPageStorage } from '@/making/chat/storage/testing'
import type { RunnerArguments } from '@/making/runs'
import type { FollowedProject } from '@/making/world/projects'
import { readingIn } from '../../reading'
import { filmTools } from '.'
import { wishOf } from './wish'

// `void` drops the return value: Vitest would call a returned function as cleanup after the test.
beforeEach(() => void stubPageStorage())

/** What else filmTools needs, with what was read of the request. */
const around = (prompt: string, said: object | null = { want: 'film' }) => ({
  wish: wishOf({
    prompt,
    messages: [{ id: 'u', role: 'user', text: prompt, reading: readingIn(said) }],
    situation: { place: 'stopped' },
    io: { awaitApproval: async () => false },
  }),
  bringsVideos: false,
  footage: null,
  startInNewProject: async () => ({ ok: false }),
})

/**
 * Also works as a marker: the first test gives the reading the format 9:16 for exactly this
 * string.
 */
const TIKTOK = 'Ein Video über Bananen, vertikal für TikTok'
const upright = { width: 1080, height: 1920 }

// The columns are name, prompt, canvas size, clips, expected ratio and further input from the
// model. In the last row the model asks for 9:16, but beside a clip `runAuto` puts the order's own
// ratio back over that, so 16:9 comes out.
test.each<[string, string, object, TimelineClip[], string, object?]>([
  ['an empty project', TIKTOK, {}, [], '9:16'],
  ['an empty project, in the same words', TIKTOK, {}, [], '9:16', { prompt: TIKTOK }],
  [
    'an empty project, with no more than its subject',
    'Wie Bananen für 99 Cent zu uns kommen',
    {},
    [],
    '16:9',
  ],
  ['an empty project that is upright', 'Ein Video über Bananen', upright, [], '9:16'],
  ['a project with clips', TIKTOK, {}, [clip('a', 0, 4)], '9:16'],
  [
    'a project with clips, whose shape only the model wants otherwise',
    'Bananen',
    {},
    [clip('a', 0, 4)],
    '16:9',
    { ratioId: '9:16' },
  ],
])('the assistant orders a film for %s: “%s”', async (_, prompt, shape, clips, ratioId, asked = {}) => {
  const state = project([track('v', clips)])
  // `shape` is spread last: the canvas is 1920 by 1080 unless a row brings `upright`, which turns
  // it to 1080 by 1920.
  Object.assign(state, { canvasSettings: { ...state.canvasSettings, width: 1920, height: 1080, ...shape } })
  const startChild = vi.fn(() => ({ finished: Promise.resolve({ outcome: 'done' }) }))
  // The casts let these objects hold no more than the film tool touches here. If the code comes to
  // use another member, the type check stays quiet and the test fails as it runs.
  const tools = await filmTools(
    { job: { chatId: 'c', prompt }, ctl: { startChild } } as unknown as RunnerArguments,
    { path: '/film', state: () => state, commit() {}, reload() {} } as unknown as FollowedProject,
    around(prompt, { want: 'film', format: prompt === TIKTOK ? '9:16' : null }),
  )
  // The recut tool stands before this one in the list when the request brings no videos, so tools
  // are looked up by name and not by position.
  const generate = tools.find(({ name }) => name === 'generate_video')!
  // “Bananen” is part of each prompt in the table, so `joined` drops the model's text and the
  // user's own words are the whole expected prompt.
  await generate.run(null as never, { prompt: 'Bananen', ...asked })
  expect(startChild).toHaveBeenCalledWith(
    expect.objectContaining({ prompt, brief: expect.objectContaining({ ratioId }) }),
  )
})

/**
 * The parts of a stored run that a test may set; `filesWith` adds the version and the id when the
 * run is read.
 */
interface Run {
  answers?: object
  steps?: object
  voices?: AutoVideoManifest['voices']
  brief?: object &
    Pick<AutoBrief, 'replaces' | 'unwantedVoices'> & { prompt?: string; voiceId?: string | null }
}

/** A disk with these runs. */
function filesWith(runs: Record<string, Run>) {
  // A path that ends in `run_r1.json` stands for the key `r1`. Other paths match no run of these
  // tests and count as not there.
  const idOf = (path: string) => /run_(\w+)\.json$/.exec(path)?.[1] ?? ''
  const fs = {
    exists: async (path: string) => ({ exists: idOf(path) in runs }),
    async readFile(path: string) {
      // The stored run is spread last, so a manifest that was written back with its own `version`
      // and `runId` keeps them.
      const run = { version: 1, runId: idOf(path), ...runs[idOf(path)] }
      return { success: true, data: new TextEncoder().encode(JSON.stringify(run)) }
    },
    async writeFile(path: string, data: string) {
      // Changes the very object that the test passed in, so a test can see what was saved.
      runs[idOf(path)] = JSON.parse(data)
      return { success: true }
    },
    mkdir: async () => ({ success: true }),
    listDir: async () => ({ success: true, entries: [] }),
  }
  // Stays in place after the test unless it is taken back, so a test that calls `filesWith` ends
  // with `vi.unstubAllGlobals()`.
  vi.stubGlobal('desktopApi', { fs })
  return runs
}

// No yes is needed for a new film, nor for a changed order while the project is empty. Each other
// reading has to wait for one, also when nothing could be read.
test.each<[object | null, boolean, TimelineClip[]?]>([
  [{ want: 'film' }, false],
  [{ want: 'reorder' }, false],
  // "der hund bellt die ganze zeit", beside own clips
  [{ want: 'reorder' }, true, [clip('a', 0, 4)]],
  // "Zeig mir wie das geht", and a model that answers nothing
  [{ want: 'talk' }, true],
  [null, true],
])(
  'a film that the assistant makes of what was read as %j waits for a yes: %s',
  async (said, needsYes, clips = []) => {
    vi.spyOn(console, 'warn').mockReturnValue()
    // A project counts as empty when the media it needs are all audio, which also holds for no
    // media at all. A row with a clip therefore brings a video too.
    const state = project([track('v', clips)], {
      media: clips.map(() => ({ id: 'm', name: 'Hund', type: 'video' })),
    })
    const startChild = vi.fn((_: { brief: AutoBrief }) => ({
      finished: Promise.resolve({ outcome: 'done' }),
    }))
    const tools = await filmTools(
      { job: { chatId: 'y', prompt: 'Wale' }, ctl: { startChild } } as unknown as RunnerArguments,
      { path: '/film', state: () => state, commit() {}, reload() {} } as unknown as FollowedProject,
      around('Wale', said),
    )
    // Neither “Wale” nor “Tiere” has the other in it, so `joined` keeps both where the user's
    // words are passed on. For “reorder” and “talk” no stopped film is there to change, and the
    // prompt is “Tiere” alone.
    await tools.find(({ name }) => name === 'generate_video')!.run(null as never, { prompt: 'Tiere' })
    const [[film]] = startChild.mock.calls as unknown as [[{ prompt: string; brief: AutoBrief }]]
    expect(film.brief.needsYes).toBe(needsYes)
    // The user's own words stay where nobody has read them.
    if (!said) expect(film.prompt).toBe('Wale\nTiere')
  },
)

test('who changes the order of a film that was stopped keeps the rest, but for what the form says since', async () => {
  const reference = { kind: 'video', sourcePath: '/stil.mp4' }
  const settled = { styleId: 'anime', reference, ratioId: '9:16', seriesId: 's1' }
  const before = { chosen: { fields: ['styleId'] } }
  const brief = {
    prompt: 'Ein deutscher Film über Wale ab 4,99 €',
    language: 'de',
    targetSeconds: 60,
    ...settled,
    ...before,
  }
  // Has to stand before `filmTools` is called, which loads the stopped run's manifest while it
  // builds the tools and not when one of them runs.
  filesWith({ r1: { brief } })
  startChatRun({ chatId: 'd', mode: 'auto', prompt: brief.prompt })
  patchChatRun('d', { autoRunId: 'r1' })
  finishChatRun('d', { status: 'stopped' })
  // Of the form, only fields named in `chosen.fields` go over the stopped order: 20 seconds
  // replace 60, while style, reference, ratio and series stay.
  changeAutoBrief({ targetSeconds: 20, chosen: { fields: ['targetSeconds'] } })
  // The chat was set to ask since.
  storeChatType('d', 'crafting')
  startChatRun({ chatId: 'd', mode: 'standard', prompt: 'Auf Englisch bitte' })
  const state = project([])
  const startChild = vi.fn(() => ({ finished: Promise.resolve({ outcome: 'done' }) }))
  const tools = await filmTools(
    { job: { chatId: 'd', prompt: 'Auf Englisch bitte' }, ctl: { startChild } } as unknown as RunnerArguments,
    { path: '/film', state: () => state, commit() {}, reload() {} } as unknown as FollowedProject,
    around('Auf Englisch bitte', { want: 'reorder', language: 'en' }),
  )
  // This text is part of the stopped prompt, so `joined` drops it. The stored words with the price
  // and the line with the change remain.
  await tools
    .find(({ name }) => name === 'generate_video')!
    .run(null as never, { prompt: 'Ein deutscher Film über Wale' })
  expect(startChild).toHaveBeenCalledWith(
    expect.objectContaining({
      // Also what the model has left out.
      prompt: 'Ein deutscher Film über Wale ab 4,99 €\nÄnderung: Auf Englisch bitte',
      brief: expect.objectContaining({ ...settled, language: 'en', targetSeconds: 20, crafting: true }),
    }),
  )
  // A series would have its own look otherwise.
  const [[{ brief: order }]] = startChild.mock.calls as unknown as [[{ brief: AutoBrief }]]
  // The list is built anew for each order. `stillChosen` has to carry `styleId` over, as “Auf
  // Englisch bitte” asks for no other look.
  expect(order.chosen?.fields).toContain('styleId')
  vi.unstubAllGlobals()
})

test('what was answered of a film counts also for one that is ordered otherwise before it was needed', async () => {
  const answer = { optionId: null, option: null, controls: {}, position: null, auto: false }
  const answers = { topic: { ...answer, text: 'Buckelwale' }, music: { ...answer, text: 'Jazz' } }
  // The topic's step is done and its answer stands in the stored prompt already, so it may not
  // appear twice. The music was answered but its step is not done, so “Jazz” has to reach the new
  // brief as `musicWord`.
  const steps = { done: ['ask-topic'], approvedUsd: 0 }
  filesWith({ r1: { brief: { prompt: 'Wale\nThema: Buckelwale' }, answers, steps } })
  startChatRun({ chatId: 'g', mode: 'auto', prompt: 'Wale' })
  patchChatRun('g', { autoRunId: 'r1' })
  finishChatRun('g', { status: 'stopped' })
  startChatRun({ chatId: 'g', mode: 'standard', prompt: 'Kürzer' })
  const startChild = vi.fn((_: { prompt: string; brief: AutoBrief }) => ({
    finished: Promise.resolve({ outcome: 'done' }),
  }))
  const tools = await filmTools(
    { job: { chatId: 'g', prompt: 'Kürzer' }, ctl: { startChild } } as unknown as RunnerArguments,
    { path: '/film', state: () => project([]), commit() {}, reload() {} } as unknown as FollowedProject,
    around('Kürzer', { want: 'reorder' }),
  )
  await tools.find(({ name }) => name === 'generate_video')!.run(null as never, { prompt: 'Wale' })
  expect(startChild.mock.calls[0]![0]).toMatchObject({
    prompt: 'Wale\nThema: Buckelwale\nÄnderung: Kürzer',
    brief: { musicWord: 'Jazz' },
  })
  vi.unstubAllGlobals()
})

// A wish for another voice clears “anna” and puts the stopped run's narrator on the list, so
// “kerstin” follows “thorsten”. A mere change of language keeps the voice and passes the old list
// on as it was.
test.each([
  ['Ich kann die nicht mehr hören', { voice: 'other' }, null, ['thorsten', 'kerstin']],
  ['Auf Englisch bitte', { language: 'en' }, 'anna', ['thorsten']],
])('“%s” (%j) leaves a stopped film the voice %s', async (prompt, said, voiceId, unwantedVoices) => {
  const voice = { voiceId: 'anna', voiceProvider: 'elevenlabs', chosen: { fields: ['voiceId'] } }
  filesWith({
    r1: {
      brief: { prompt: 'Wale', ...voice, unwantedVoices: ['thorsten'] },
      voices: { narrator: { voiceId: 'kerstin' } },
    },
  })
  // Gives each row a chat of its own, so that one row's stopped film is not found by the next.
  const chatId = `voice ${voiceId}`
  startChatRun({ chatId, mode: 'auto', prompt: 'Wale' })
  patchChatRun(chatId, { autoRunId: 'r1' })
  finishChatRun(chatId, { status: 'stopped' })
  startChatRun({ chatId, mode: 'standard', prompt })
  const startChild = vi.fn((_: { brief: AutoBrief }) => ({ finished: Promise.resolve({ outcome: 'done' }) }))
  const tools = await filmTools(
    { job: { chatId, prompt }, ctl: { startChild } } as unknown as RunnerArguments,
    { path: '/film', state: () => project([]), commit() {}, reload() {} } as unknown as FollowedProject,
    around(prompt, { want: 'reorder', ...said }),
  )
  await tools.find(({ name }) => name === 'generate_video')!.run(null as never, { prompt: 'Wale' })
  const { brief } = startChild.mock.calls[0]![0]
  expect([brief.voiceId, brief.unwantedVoices]).toEqual([voiceId, unwantedVoices])
  vi.unstubAllGlobals()
})

// The second column is set in the form, the third comes from the model and pulls the other way: 60
// seconds against the chosen 20, for instance. In the last row the fields differ, and the
// reference has to outlive a style that the model adds.
test.each<[string, Partial<AutoBrief>, object, TimelineClip[]?]>([
  ['a length', { targetSeconds: 20 }, { targetSeconds: 60 }],
  ['a shape', { ratioId: '9:16' }, { ratioId: '16:9' }],
  ['a shape beside clips of another', { ratioId: '1:1' }, { ratioId: '16:9' }, [clip('a', 0, 4)]],
  ['a look to follow', { reference: { kind: 'video' } as AutoBrief['reference'] }, { styleId: 'anime' }],
])(
  '%s that was set in the form stays, whatever the assistant makes of the request',
  async (_, set, asked, clips = []) => {
    chooseForNextFilm(set)
    const startChild = vi.fn((_: { brief: AutoBrief }) => ({
      finished: Promise.resolve({ outcome: 'done' }),
    }))
    const tools = await filmTools(
      { job: { chatId: 'f', prompt: 'Wale' }, ctl: { startChild } } as unknown as RunnerArguments,
      {
        path: '/film',
        state: () => project([track('v', clips)]),
        commit() {},
        reload() {},
      } as unknown as FollowedProject,
      around('Wale'),
    )
    await tools
      .find(({ name }) => name === 'generate_video')!
      .run(null as never, { prompt: 'Wale', ...asked })
    // Compares the fields of `set` alone, so the last row leaves open whether the model's style is
    // in the brief as well.
    expect(startChild.mock.calls[0]![0].brief).toMatchObject(set)
  },
)

test.each([
  ['elevenlabs', 'anna', 'anna'],
  ['piper', 'piper:de_DE-thorsten-high', null],
])(
  'a chosen voice of %s that the assistant lets speak English: %s becomes %s',
  async (provider, chosen, voiceId) => {
    // The piper voice is a German one, as `de_DE` in its id says, and is given up once the film is
    // in English. The one from elevenlabs is kept across the change.
    const voice = { voiceId: chosen, voiceProvider: provider }
    changeAutoBrief({ language: 'de', ...voice, chosen: { fields: ['voiceId'] } })
    const prompt = 'Ein Film vom Konzert für unsere Freunde in London'
    const startChild = vi.fn((_: { brief: AutoBrief }) => ({
      finished: Promise.resolve({ outcome: 'done' }),
    }))
    const tools = await filmTools(
      { job: { chatId: 'e', prompt }, ctl: { startChild } } as unknown as RunnerArguments,
      { path: '/film', state: () => project([]), commit() {}, reload() {} } as unknown as FollowedProject,
      around(prompt),
    )
    const film = tools.find(({ name }) => name === 'generate_video')!
    // The language comes from the model's input alone: the German prompt mentions London but asks
    // for no language, and the reading holds none.
    await film.run(null as never, { prompt: 'A concert', language: 'en' })
    expect(startChild.mock.calls[0]![0].brief).toMatchObject({ language: 'en', voiceId })
  },
)

// The columns are the reading, a name, how the chat run ends, how the film ends, what “weiter”
// then does and what the new film replaces. A changed film that is done clears the pending one, so
// there is nothing to go on with; one that was cancelled or declined stays pending as `r2`. A new
// film that is done puts the earlier `r1` back. `r0` is passed on because `r1` had already
// replaced it.
test.each([
  ['reorder', 'was made', 'done', {}, { action: 'notice' }, ['r1', 'r0']],
  ['edit', 'was stopped', 'stopped', { outcome: 'cancelled' }, { runId: 'r2' }, ['r1', 'r0']],
  ['talk', 'was declined', 'done', { outcome: 'cancelled', declined: true }, { runId: 'r2' }, ['r1', 'r0']],
  // Another film changes nothing of the one before.
  ['film', 'was made', 'done', {}, { runId: 'r1' }, undefined],
] as const)(
  'a film that is made for “%s” after one was stopped, and “weiter” when it %s',
  async (want, _, status, end, next, replaces) => {
    const prompt = 'Auf Englisch bitte'
    const brief = { prompt: 'Ein Film über Wale', targetSeconds: 60, replaces: ['r0'] }
    const runs = filesWith({ r1: { brief } })
    const chatId = `after ${want} ${status}`
    startChatRun({ chatId, mode: 'auto', prompt: 'Ein Film über Wale' })
    patchChatRun(chatId, { autoRunId: 'r1' })
    finishChatRun(chatId, { status: 'stopped' })
    startChatRun({ chatId, mode: 'standard', prompt })
    // Reports `r2` before it returns, so the chat record names the new film before its outcome is
    // handled. The brief is kept under that id for the last check.
    const startChild = ({ onRunId, brief }: { onRunId(id: string): void; brief: AutoBrief }) => {
      runs.r2 = { brief }
      onRunId('r2')
      return { finished: Promise.resolve({ outcome: 'done', ...end }) }
    }
    const state = project([])
    const tools = await filmTools(
      { job: { chatId, prompt }, ctl: { startChild } } as unknown as RunnerArguments,
      { path: '/film', state: () => state, commit() {}, reload() {} } as unknown as FollowedProject,
      around(prompt, { want }),
    )
    const generate = tools.find(({ name }) => name === 'generate_video')!
    // A cancelled or declined film makes the tool refuse. That rejection is swallowed, since what
    // counts here is the state it leaves in the chat record.
    await Promise.resolve(generate.run(null as never, { prompt: 'Wale' })).catch(() => {})
    finishChatRun(chatId, { status })
    expect(planRunContinue(getChatRun(chatId))).toMatchObject(next)
    // The film before the changes is not made as well.
    expect(runs.r2?.brief?.replaces).toEqual(replaces)
    vi.unstubAllGlobals()
  },
)

// Beside clips, an unclear request belongs to the stopped film only if nothing else was asked for
// since. Talk does not count as a request, so the first row still replaces `r1`; an edit in
// between ends that, unless the new request is read as “reorder”. A new film replaces nothing.
test.each<[string, string[], string, string[]?]>([
  ['right after it was stopped', ['talk'], 'edit', ['r1']],
  ['after an edit of the clips', ['edit'], 'reorder', ['r1']],
  ['after an edit of the clips', ['edit'], 'edit', undefined],
  ['after another edit', ['edit'], 'film', undefined],
])(
  'beside clips, what the assistant has made %s (%j, then “%s”) replaces %j',
  async (_, since, want, replaces) => {
    const prompt = 'Ein Film über Wale'
    filesWith({ r1: { brief: { prompt } } })
    const chatId = `beside ${since} ${want}`
    // For the first row this gives “Ein Film über Wale”, “Wunsch 1” as talk and “Wunsch 2” as the
    // current edit. An earlier wish such as “Wunsch 1” is not part of the film's prompt, which is
    // how an edit in between is noticed.
    const said = ['film', ...since, want].map((want, at) => ({
      id: `${at}`,
      role: 'user' as const,
      text: at === 0 ? prompt : `Wunsch ${at}`,
      reading: readingIn({ want }),
    }))
    // The wishes since the film are read from the stored chat, while `around` passes on the
    // current request alone.
    upsertChatMessages(chatId, said)
    startChatRun({ chatId, mode: 'auto', prompt })
    patchChatRun(chatId, { autoRunId: 'r1' })
    finishChatRun(chatId, { status: 'stopped' })
    startChatRun({ chatId, mode: 'standard', prompt: said.at(-1)!.text })
    // The video keeps the project from counting as empty. Otherwise the stopped film would pass
    // for the last wish in each row, and the second edit would replace it too.
    const state = project([track('v', [clip('a', 0, 4)])], {
      media: [{ id: 'm', name: 'Strand', type: 'video' }],
    })
    const startChild = vi.fn(() => ({ finished: Promise.resolve({ outcome: 'done' }) }))
    const tools = await filmTools(
      { job: { chatId, prompt: said.at(-1)!.text }, ctl: { startChild } } as unknown as RunnerArguments,
      { path: '/film', state: () => state, commit() {}, reload() {} } as unknown as FollowedProject,
      around(said.at(-1)!.text, { want }),
    )
    await tools.find(({ name }) => name === 'generate_video')!.run(null as never, { prompt: 'Wale' })
    const [[{ brief }]] = startChild.mock.calls as unknown as [[{ brief: AutoBrief }]]
    expect(brief.replaces).toEqual(replaces)
    vi.unstubAllGlobals()
  },
)
