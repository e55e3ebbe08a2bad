/*
 * Plays whole background runs from turn to outcome, with the gateway, the model, the analysis, the
 * building and the filming replaced by mocks. The mocks share one object, world: a test fills its
 * queues of answers and director moves, starts a run and then checks the outcome, the lines shown,
 * the requests made and the cuts built. Each call takes the next entry from its queue, so the
 * order of the pushes is the order of the calls. The checkpoint lives in world as well, which lets
 * a second start within a test go on where the first one stopped.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { clip, project, track } from '@/common/editing/testing'
import { stubPageStorage } from '@/making/chat/storage/testing'
import type { ProStreamEvent } from '@/making/pro/gateway'
import { craftQuestionBroker, type ProRunTurn, type RunnerArguments } from '@/making/runs'
import { fakeRun } from '../testing'
import { runBackgroundPro } from './run'

/** What the world around a run does in a test. */
const world = vi.hoisted(() => ({
  /** Answers to requests for a cut. */
  answers: [] as ((ProStreamEvent | Error)[] | Error)[],
  asked: [] as Record<string, unknown>[],
  director: [] as { move: string; prompt?: string }[],
  built: [] as unknown[],
  /** How often a text was to be spoken; at first nobody can. */
  spoken: 0,
  filmError: null as string | null,
  /** What the director and the film wait for. */
  thinking: async (_: AbortSignal) => {},
  filming: async (_: AbortSignal) => {},
  // Awaited after a plan has arrived and before it counts as built. A test that throws here stops
  // a run with its cut paid for but not yet in the project.
  building: async () => {},
  checkpoint: null as { phase: string } | null,
  request: async (): Promise<unknown> => ({}),
  exists: true as boolean | null,
  projectAt: '',
}))

// The original's other exports stay real; just the calls that would reach the gateway are
// replaced.
vi.mock('@/making/pro/gateway', async (original) => ({
  ...(await original<object>()),
  fetchRequestRead: () => world.request(),
  fetchRunPart: async () => ({}),
  proRunExists: async () => world.exists,
  // Each step adds one empty wave to the state, as if another cut had been planned. With nothing
  // left in the queue the director answers "done", so a test has to push just the moves it cares
  // about.
  async fetchDirectorStep({ state }: { state: { waves?: unknown[] } }, { signal }: { signal: AbortSignal }) {
    await world.thinking(signal)
    const waves = [...(state.waves ?? []), {}]
    return { state: { ...state, waves }, ...(world.director.shift() ?? { move: 'done' }) }
  },
  async *runProPipeline(options: Record<string, unknown>) {
    world.asked.push(options)
    // A request that no test has prepared gets an empty stream instead of an error.
    const answer = world.answers.shift() ?? []
    // An entry is a list of events or a single Error, and flat makes a list of both. An Error
    // within a list is thrown after the events before it have been delivered; one that stands
    // alone breaks the request off at once.
    for (const event of [answer].flat()) {
      if (event instanceof Error) throw event
      yield event
    }
  },
}))
vi.mock('@/making/model', async (original) => ({
  ...(await original<object>()),
  createQwenTransport: () => ({}),
  // The topic is left open, so a run with auto: false has something to ask its user.
  askWorldJson: async () => ({ topic: { open: true, options: [{ label: 'Wale' }] } }),
}))
vi.mock('@/making/backends', () => ({
  probeGatewayDiagnose: async () => ({ ok: true, code: null, needsDuz: false }),
}))
vi.mock('@/making/analysis', () => {
  const analysis = { analysisBlob: new Blob(['{}']), reportBlob: null, record: {} }
  return {
    analyseForUpload: async () => analysis,
    canBeHeardNow: async () => false,
    clipDurationOf: async () => 10,
    // An analysis is found for the reference and for each target, so a resumed run is never sent
    // back to the start for want of one.
    keptRecordsFor: async (_: unknown, targets: unknown[]) => ({
      reference: analysis,
      targets: targets.map(() => analysis),
    }),
    analysisSourceFieldFor: async () => 'vdm2',
    engineDeclarationWarning: async () => null,
    analyseSetSelective: async () => ({
      reference: analysis,
      targets: [analysis],
      target: analysis,
      analysisPlan: null,
    }),
  }
})
vi.mock('@/making/generation', async (original) => ({
  ...(await original<object>()),
  clearCardForQwen: async () => {},
}))
// The lengths are 10, 20 and 30 s for the first three cuts. Cuts within 2 s of each other would
// pass for the same one in sameCutTwice, and a run of several waves could end early.
vi.mock('@/making/world/projects', async (original) => ({
  ...(await original<object>()),
  // Each cut is longer than the one before.
  loadProjectState: async () => ({
    state: project([track('m', [clip('c', 0, 10 * world.built.length)])]),
  }),
}))
vi.mock('@/making/pro/finish', () => ({
  sharpPrefetch: () => ({ entries: [], add: () => 0, close() {} }),
  async finishProject({ signal }: { signal: AbortSignal }) {
    await world.filming(signal)
    return { video: null, videoError: world.filmError, report: [], unapplied: [] }
  },
}))
vi.mock('@/making/pro/plan', () => ({
  keepVoice: async () => '/projects/film/s.wav',
  async runPlanIntoProject({ planReady }: { planReady: { instruction: string } }) {
    // Comes before the push, so a run that is stopped here leaves world.built empty, and an entry
    // found there later is the work of the next run.
    await world.building()
    world.built.push(planReady.instruction)
    return {
      projectPath: '/projects/film',
      projectId: 'p',
      lowering: {
        unrecognizedLines: [],
        recognizedUnapplied: [],
        featureFlagDisabled: [],
        thumbnailRequest: null,
      },
      planRestored: null,
      appliedCount: 1,
      video: null,
      videoError: null,
      report: [],
      captionRequest: null,
      shouldExport: true,
      changes: [],
      steps: [],
    }
  },
}))
vi.mock('@/making/pro/assets/narration', async (original) => ({
  ...(await original<object>()),
  realNarrationDeps: () => ({}),
  // The first call fails and later ones succeed, so a test can tell by the count whether a
  // finished voice was used again.
  produceNarration: async () => {
    world.spoken++
    if (world.spoken === 1) throw new Error('Keine Stimme')
    const narration = { file: 'Sprecher.wav', duration_s: 2, voice: {}, lines: [] }
    const wav = { path: '/v/s.wav', name: 'Sprecher.wav', durationS: 2 }
    return { mp4File: file('Sprecher.mp4'), wav, narration, notes: [] }
  },
}))
// runAssets spreads both results, so empty objects are enough for it.
vi.mock('@/making/pro/assets', () => ({ outsideAssets: () => ({}), graphicAssets: () => ({}) }))

/**
 * The narration mock uses this too. Vitest moves vi.mock above this line, but the mock calls it
 * only during a run, when it has long been set.
 */
const file = (name: string) => ({ name, path: `/v/${name}`, size: 5 })
/**
 * The default is a first request with a reference, one target and an existing project, where
 * nobody is asked. Tests override single fields through start.
 */
const turn: ProRunTurn = {
  text: 'Schneide',
  promptLabel: 'Schneide',
  modelId: 'gateway',
  engine: 'vdm2',
  fullAnalysis: false,
  auto: true,
  duzOverride: false,
  pinned: false,
  proRefFile: file('r.mp4'),
  isOwnReference: false,
  proTargetFiles: [file('a.mp4')],
  uploadNames: ['a.mp4'],
  existingProject: {
    projectPath: '/projects/film',
    projectId: 'p',
    projectName: 'Film',
    live: null,
    fresh: true,
  },
  parentRequestId: null,
  saved: null,
  sourceUrls: null,
}
/**
 * The event can be swapped, since a finished film is announced with data of the same shape.
 */
const plan = (instruction: string, event = 'plan_ready') => ({
  event,
  data: { request_id: 'r', instruction },
})

/**
 * The returned promise is left unawaited in done, so a test can cancel or answer while the run is
 * going on. Job and chat are the same each time and resume is null: a second start finds the first
 * one's work through the checkpoint alone.
 */
function start(more: Partial<ProRunTurn> = {}) {
  const run = fakeRun()
  const job = { id: 'run', chatId: 'chat' } as RunnerArguments['job']
  const { io, ctl } = run
  return {
    ...run,
    done: runBackgroundPro({ job, brief: {}, resume: null, turn: { ...turn, ...more }, io, ctl }),
  }
}

beforeEach(() => {
  stubPageStorage()
  for (const name of ['log', 'warn', 'error'] as const) vi.spyOn(console, name).mockImplementation(() => {})
  const { answers, asked, director, built } = world
  // Emptied in place, the lists remain the same arrays that the mocks push to and shift from.
  for (const list of [answers, asked, director, built]) list.length = 0
  Object.assign(world, {
    spoken: 0,
    filmError: null,
    thinking: async () => {},
    filming: async () => {},
    checkpoint: null,
    exists: true,
    projectAt: '',
    request: async () => ({}),
  })
  vi.stubGlobal('desktopApi', {
    gateway: {
      readCheckpoint: async () => world.checkpoint,
      // The key is ignored, so whichever run reads next gets the last record written.
      async writeCheckpoint(_: string, record: never) {
        world.checkpoint = record
        return { success: true }
      },
    },
    fs: {
      // As long as projectAt is empty every path exists; once it is set, that path is the only
      // one.
      exists: async (path: string) => ({ exists: !world.projectAt || path === world.projectAt }),
      stat: async () => ({ success: true, size: 5, isFile: true }),
    },
    link: { urlForPath: async () => ({ success: true, url: null }) },
  })
})

test('a film that fails ends the run as failed, and the next try makes only the film', async () => {
  // One move is enough: the next step finds the queue empty and ends the planning after one cut.
  world.director.push({ move: 'plan' })
  world.answers.push([plan('one')])
  world.filmError = 'Der Datenträger ist voll.'
  expect(await start().done).toMatchObject({ outcome: 'error', error: 'Der Datenträger ist voll.' })
  // The cut is already in the project at this point, so the film is all that is left to do.
  expect(world.checkpoint).toMatchObject({ phase: 'finishing' })
  world.filmError = null
  // Meanwhile it was put into a folder.
  const projectPath = '/projects/reise/film'
  // From here on the old path is gone. The second run learns the new one from its turn.
  world.projectAt = projectPath
  const again = start({ existingProject: { ...turn.existingProject!, projectPath } })
  expect(await again.done).toMatchObject({ outcome: 'done', resumed: true })
  expect(again.lines()).toContainEqual(expect.stringContaining('es fehlt nur noch das Video'))
  // The counts cover both runs: one request and one build in all, so the second run has made
  // neither again.
  expect([world.built, world.asked.length, world.checkpoint]).toEqual([
    ['one'],
    1,
    expect.objectContaining({ phase: 'done' }),
  ])
})

test('a cut that was planned before its run was stopped comes into the project without being paid again', async () => {
  world.director.push({ move: 'plan' })
  world.answers.push([plan('one')])
  const run = start()
  // As where it asks whether the user's clips may go.
  world.building = async () => {
    // The cancel comes before the throw, because an AbortError counts as a stop only together with
    // the run's own signal.
    run.cancel()
    throw new DOMException('', 'AbortError')
  }
  expect(await run.done).toMatchObject({ outcome: 'cancelled' })
  // Put back by hand, since beforeEach does not touch building; otherwise the second run would be
  // stopped at the same place.
  world.building = async () => {}
  const again = start()
  expect(await again.done).toMatchObject({ outcome: 'done' })
  expect(again.lines()).toContainEqual(expect.stringContaining('Welle 1 ist geplant'))
  expect([world.built, world.asked.length]).toEqual([['one'], 1])
})

// The second start differs from the first in its parent and its director, and still has to find
// the same checkpoint. That works because keyOf builds the key from the text and the videos, and
// neither changes between the two tries.
test.each<[string, Partial<ProRunTurn>]>([
  ['follows another run', { parentRequestId: 'r0' }],
  ['has no director', { director: false }],
  ['speaks over no videos', { proTargetFiles: [], uploadNames: [] }],
])('the paid cut of a run that %s comes into the project after a restart', async (_, more) => {
  world.answers.push([plan('one')])
  const run = start(more)
  world.building = async () => {
    run.cancel()
    throw new DOMException('', 'AbortError')
  }
  expect(await run.done).toMatchObject({ outcome: 'cancelled' })
  world.building = async () => {}
  // "weiter" sends the same request with the same videos, and knows of no run before it.
  const again = start({ ...more, parentRequestId: null, director: true })
  expect(await again.done).toMatchObject({ outcome: 'done' })
  expect(again.lines()).toContainEqual(expect.stringContaining('ist geplant und kommt jetzt ins Projekt'))
  expect([world.built, world.asked.length, world.checkpoint]).toMatchObject([['one'], 1, { phase: 'done' }])
})

test('the plan of a cut without a reference can be saved with its videos', async () => {
  world.answers.push([{ event: 'editing_plan', data: { plan: 'one' } }, plan('one')])
  // The same file is both reference and first target, as in a request without a reference video of
  // its own. It still has to appear among the saved target paths.
  const own = { proRefFile: file('a.mp4'), isOwnReference: true }
  const run = start({ ...own, proTargetFiles: [file('a.mp4'), file('b.mp4')], director: false })
  expect(await run.done).toMatchObject({ outcome: 'done' })
  const [card] = run.of('pro_step')
  expect(card!.saveRef).toMatchObject({ requestId: 'r', targetPaths: ['/v/a.mp4', '/v/b.mp4'] })
})

test('a plan and a film in one answer are one cut', async () => {
  // Built separately, the second event would put "two" into the project as well.
  world.answers.push([plan('one'), plan('two', 'final_video')])
  expect(await start({ director: false }).done).toMatchObject({ outcome: 'done' })
  expect(world.built).toEqual(['one'])
})

test.each([
  ['the line breaks', new Error('Network error during pro/edit: ECONNRESET')],
  ['the gateway fails at something else', { event: 'error', data: { step: 'render', message: 'voll' } }],
])('a cut stays the answer when %s while it is built', async (_, end) => {
  // Both stand in one answer, so the plan arrives first and the failure after it. One request in
  // all shows that the cut is not ordered a second time.
  world.answers.push([plan('one'), end])
  expect(await start({ director: false }).done).toMatchObject({ outcome: 'done', error: null })
  expect([world.built, world.asked.length]).toEqual([['one'], 1])
})

test('a director that always wants another cut gets four', async () => {
  // Nine moves and nine plans lie ready and each cut is longer than the last, so it is neither an
  // empty queue nor an unchanged cut that ends the run after four.
  for (let cut = 0; cut < 9; cut++) {
    world.director.push({ move: 'plan', prompt: `cut ${cut}` })
    world.answers.push([plan(`plan ${cut}`)])
  }
  const run = start()
  expect(await run.done).toMatchObject({ outcome: 'done' })
  expect(world.built).toEqual(['plan 0', 'plan 1', 'plan 2', 'plan 3'])
  expect(run.lines()).toContainEqual(expect.stringContaining('nach 4 Schnitten noch einen'))
  // One film, on the last card.
  expect(run.of('pro_video').map(({ filmBy }) => filmBy)).toEqual([...Array(4).fill('laterCut'), undefined])
})

test('a run that is stopped while its request is read was cancelled, and did not fail', async () => {
  // The rejection comes 20 ms later, when the run has long been cancelled, and pays no heed to the
  // signal itself. The same error without a cancel is a failure, as the next test shows.
  world.request = () =>
    new Promise((_, reject) => setTimeout(() => reject(new DOMException('', 'AbortError')), 20))
  const run = start()
  run.cancel()
  expect(await run.done).toMatchObject({ outcome: 'cancelled' })
  expect(run.lines()).toContain('Pro-Modus abgebrochen.')
})

test('a request that somebody else has broken off has failed, and nobody cancelled it', async () => {
  // An AbortError like that of a cancelled run, but the run's own signal was never aborted. That
  // signal is what tells the two apart.
  world.answers.push(new DOMException('The operation was aborted', 'AbortError'))
  const run = start()
  expect(await run.done).toMatchObject({ outcome: 'error' })
  expect(run.of('pro_error')).toHaveLength(1)
  expect(run.lines()).not.toContain('Pro-Modus abgebrochen.')
})

test('the film of a run that hung can be stopped too', async () => {
  const untilStopped = (signal: AbortSignal) =>
    new Promise<void>((_, reject) => signal.addEventListener('abort', () => reject(signal.reason)))
  world.director.push({ move: 'plan' })
  world.answers.push([plan('one')])
  // Just these are faked, so the clock can be moved on by hand while setTimeout stays real.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] })
  // Registered at once, so the real timers come back even if an expectation below fails.
  onTestFinished(() => void vi.useRealTimers())
  const filming = vi.fn(untilStopped)
  // The first step returns at once and gives a cut. The second one hangs until its signal is
  // aborted, so the run stands still with something to make a film of.
  const thinking = vi.fn(async (signal: AbortSignal) => {
    if (world.built.length > 0) await untilStopped(signal)
  })
  Object.assign(world, { thinking, filming })
  const run = start()
  // The clock may be moved only once the director really hangs, that is in its second call.
  await vi.waitFor(() => expect(thinking).toHaveBeenCalledTimes(2))
  // After more than half an hour without progress the run gives up on the director and turns to
  // the film, which the next line waits for.
  vi.advanceTimersByTime(31 * 60_000)
  await vi.waitFor(() => expect(filming).toHaveBeenCalled())
  // The hanging step has been broken off already, so the film needs a signal that still answers to
  // the user's cancel.
  run.cancel()
  expect(await run.done).toMatchObject({ outcome: 'cancelled' })
})

test('videos travel again when the run that a request follows has been forgotten', async () => {
  // world.exists still says that the parent is there, so its loss comes to light only through the
  // 404 of the first request.
  world.answers.push(new Error('pro/edit returned 404: gone'), [plan('one')])
  const run = start({ parentRequestId: 'r0', director: false })
  expect(await run.done).toMatchObject({ outcome: 'done' })
  // The first request relies on the videos of its parent and sends none; the second one carries
  // them itself.
  expect(world.asked).toMatchObject([
    { resendVideos: false, targetVideos: [], parentRequestId: 'r0' },
    { resendVideos: true, targetVideos: [{ name: 'a.mp4' }] },
  ])
  expect(run.lines()).toContainEqual(expect.stringContaining('die Videos werden neu gesendet'))
})

test("the gateway's questions go to the user, and their answers back", async () => {
  const questions = [{ id: 'length', question: 'Wie lang?', options: [] }]
  world.answers.push([{ event: 'questions', data: { request_id: 'q', questions } }], [plan('one')])
  const run = start({ director: false })
  expect(await run.done).toMatchObject({ outcome: 'done' })
  // The answers go out as a new request that follows the one that asked. With the fake run's own
  // reply they hold no choices, just the text "ok".
  expect(world.asked[1]).toMatchObject({ prompt: 'ok', parentRequestId: 'q', answers: {}, auto: true })
})

test('what a request leaves open is asked once, however often its run is stopped', async () => {
  const questions = () => craftQuestionBroker.questionsFor('run')
  // The broker files its questions under the job's id, which is "run" for each start.
  const asked = () => vi.waitFor(() => expect(questions()).not.toEqual([]))
  const first = start({ auto: false })
  await asked()
  first.cancel()
  await first.done
  const second = start({ auto: false })
  await asked()
  // Answered and stopped in the same breath: the answer has to be noted at once to outlast the
  // run.
  craftQuestionBroker.answer(questions()[0]!.id, { text: 'Delfine' })
  second.cancel()
  await second.done
  world.answers.push([plan('one')])
  // Nobody answers this time, so the run would hang here if it asked again.
  expect(await start({ auto: false }).done).toMatchObject({ outcome: 'done' })
  // The pattern has one entry and so allows one request in all: neither stopped run has got as far
  // as the gateway.
  expect(world.asked).toMatchObject([{ prompt: expect.stringContaining('Thema: Delfine') }])
})

test.each([true, false])('what the gateway has asked is answered once (director: %s)', async (director) => {
  const questions = [{ id: 'length', question: 'Wie lang?', options: [] }]
  world.answers.push([{ event: 'questions', data: { request_id: 'q', questions } }])
  const first = start({ director })
  const answer = { answers: { length: 'short' }, auto: false, text: 'Kurz' }
  first.io.awaitAnswers = async () => {
    // Stopped while the gateway plans.
    setTimeout(first.cancel)
    return answer
  }
  world.answers.push(new DOMException('', 'AbortError'))
  // How this run ends does not matter here, just what it leaves in the checkpoint.
  await first.done
  world.answers.push([plan('one')])
  expect(await start({ director }).done).toMatchObject({ outcome: 'done' })
  // The second run goes straight on with the noted answer: its prompt is the user's reply and its
  // parent the request that asked, not the text of the turn.
  expect(world.asked.at(-1)).toMatchObject({ prompt: 'Kurz', parentRequestId: 'q', answers: answer.answers })
  expect(world.checkpoint).toMatchObject({ phase: 'done' })
})

test('a gateway that only ever asks is not paid for ever', async () => {
  // Twenty are more than the run will take, so the six requests counted below come from its own
  // limit and not from an empty queue.
  for (let time = 0; time < 20; time++)
    world.answers.push([{ event: 'questions', data: { request_id: `q${time}`, questions: [] } }])
  const run = start({ director: false })
  expect(await run.done).toMatchObject({ outcome: 'error', error: expect.stringContaining('keinen Schnitt') })
  expect(world.asked).toHaveLength(6)
})

test('while a run waits for its user, others pass', async () => {
  world.answers.push([{ event: 'questions', data: { request_id: 'q' } }], [plan('other')], [plan('asked')])
  // Does nothing until the run asks; then it becomes the resolve of the promise that the run waits
  // for.
  let answer = (_: unknown) => {}
  const asking = start({ director: false, text: 'Frag mich' })
  asking.io.awaitAnswers = () =>
    new Promise((resolve) => {
      answer = resolve as never
    })
  // Started while the first run has its request going. The answers are handed out in the order of
  // the requests, so this run gets "other" and the first one "asked" after its reply.
  const other = start({ director: false })
  expect(await other.done).toMatchObject({ outcome: 'done' })
  // The line shows that the second run had to queue and was let in before the first one was done.
  expect(other.lines()).toContainEqual('Jetzt an der Reihe.')
  // The spaces around the text are meant to go: the request below carries "Kurz".
  answer({ answers: { length: 'short' }, auto: false, text: ' Kurz ' })
  expect(await asking.done).toMatchObject({ outcome: 'done' })
  expect(world.built).toEqual(['other', 'asked'])
  expect(world.asked.at(-1)).toMatchObject({ prompt: 'Kurz', answers: { length: 'short' }, auto: false })
})

test('what the gateway refuses is the reason of the failure', async () => {
  // The plan stands behind the error and must not be built. In the reverse order, tested further
  // up, the cut would stay.
  world.answers.push([{ event: 'error', data: { step: 'plan', message: 'Zu wenig Material' } }, plan('one')])
  const run = start({ director: false })
  expect(await run.done).toMatchObject({ outcome: 'error', error: 'Zu wenig Material' })
  expect(run.of('pro_error')).toMatchObject([{ step: 'plan', message: 'Zu wenig Material' }])
  expect(world.built).toEqual([])
})

test('a saved style and a topic are enough for a film', async () => {
  // Added to the stub that beforeEach has set up, so the saved style can be read as a pack with a
  // picture box.
  Object.assign(globalThis.desktopApi!, {
    library: { readPayload: async () => ({ success: true, text: '{"picture_box": {"x": 0.5}}' }) },
  })
  const reference = { id: 's', kind: 'editing_style', name: 'Stil: Ruhig' } as const
  const saved = { reference, targets: [], replayPlanId: null }
  world.answers.push([plan('one')])
  // Without targets a style returns early in analyseVideos, so the request gets its picture box
  // from the pack and no video is measured.
  const run = start({ proRefFile: null, proTargetFiles: [], uploadNames: [], saved })
  expect(await run.done).toMatchObject({ outcome: 'done' })
  expect(world.asked).toMatchObject([
    { referenceStyle: expect.any(Blob), referencePictureBox: { x: 0.5 }, targetVideos: [] },
  ])
})

test('what was written and spoken for a film stays when its run fails', async () => {
  const script = { request_id: 'text', lines: [{ text: 'Guten Morgen' }] }
  // One answer for each try: the script, then a request that breaks off, then the cut. The first
  // try never gets to a second request, because speaking fails.
  world.answers.push([{ event: 'narration_script', data: script }], new Error('offline'), [plan('one')])
  const again = () => start({ proTargetFiles: [], uploadNames: [] })
  expect(await again().done).toMatchObject({ outcome: 'error', error: 'Keine Stimme' })
  const second = again()
  // The script is not requested again. The voice succeeds this time, and it is the request for the
  // cut that fails.
  expect(await second.done).toMatchObject({ outcome: 'error', error: 'offline' })
  expect(second.lines()).toContainEqual(expect.stringContaining('geschrieben und wird gesprochen'))
  const third = again()
  expect(await third.done).toMatchObject({ outcome: 'done' })
  expect(third.lines()).toContainEqual(expect.stringContaining('gesprochen, der Schnitt wird geplant'))
  // Two attempts at speaking in three tries: the third one takes the voice that the second has
  // left.
  expect([world.spoken, world.checkpoint]).toMatchObject([2, { phase: 'done' }])
  // The spoken film travels as the target video, and the request follows the one that wrote the
  // script.
  const voice = { targetVideos: [{ name: 'Sprecher.mp4' }], parentRequestId: 'text' }
  expect(world.asked).toMatchObject([{ parentRequestId: null }, voice, voice])
})
