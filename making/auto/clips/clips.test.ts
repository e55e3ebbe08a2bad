/*
 * Runs the step that makes clips against an imitated service and checks which takes are kept, how
 * often something is ordered and when a run ends. A queue gives the outcome of each order, as a
 * measurement or an error, and the deps, the memory file system and the saved state are built anew
 * for each run. Since an order has the same number as its job and its file, paths show which
 * attempt won. A few tests at the start check measuring, slicing and the telling apart of errors
 * without a run.
 */
import { expect, test, vi } from 'vitest'
import { mapValues } from '@/common/basics'
import type { MotionScore } from '@/common/media'
import { runSteps, type StepControl } from '@/making/runs'
import {
  allShots,
  assignShotJoins,
  STILL_CAMERA,
  type Storyboard,
  storyboardFromModel,
} from '@/making/script'
import { NoResultError, ServiceError } from '@/making/world/services'
import { DEFAULT_AUTO_BRIEF } from '../brief'
import type { AutoDeps, VideoClient } from '../deps'
import type { AutoPhaseEvent, RunFault } from '../events'
import { createManifest } from '../manifest'
import { filesInMemory } from '../manifest/testing'
import type { AutoVideoManifest, ShotAsset } from '../records'
import { clips } from '../steps/clips'
import { errorSignature, isBillingFault } from './faults'
import { detectFreeze, detectJump, LEAST_SCORE, motionScoreOf } from './motion'
import { recordingSlice } from './recording'
import { startWork } from './start'

/**
 * The sound clip that the others are varied from; it is also what an order yields once the queue
 * is empty.
 */
const LIVELY: MotionScore = {
  frames: 97,
  meanDiff: 6,
  medianDiff: 4,
  maxDiff: 9,
  maxDiffAt: 40,
  firstToLast: 20,
  longestFrozen: 0,
  frozenAt: 0,
}
/**
 * Frozen for 96 of 97 pictures, which the note below gives as 4,0 s.
 */
const STANDS = { ...LIVELY, meanDiff: 0.1, firstToLast: 0.2, longestFrozen: 96, frozenAt: 1 }
/**
 * The cut of 60 stands against a median of 3, so one step is twenty times the usual one.
 */
const JUMPS = { ...LIVELY, cutDiff: 60, medianDiff: 3, cutAt: 50 }

test('what counts as standing still and as a jump', () => {
  // What counts is time, not pictures: 10 at 16 a second are 0.63 s and frozen, 8 are 0.5 s and
  // not yet, and 13 at 24 are 0.54 s and frozen again.
  const freezes: [number, number, boolean][] = [
    [10, 16, true],
    [8, 16, false],
    [13, 24, true],
  ]
  for (const [longestFrozen, fps, isFrozen] of freezes)
    expect(detectFreeze({ ...LIVELY, longestFrozen }, fps) !== null, `${longestFrozen}/${fps}`).toBe(isFrozen)
  // The step is weighed against the usual movement: 30 against 4 is a jump, 30 against 6 is not.
  // With no movement around it, 20 is too little unless the picture has little detail. A large
  // maxDiff without a cut is no jump.
  const jumps: [Partial<MotionScore>, boolean][] = [
    [{ cutDiff: 30, medianDiff: 4 }, true],
    [{ cutDiff: 30, medianDiff: 6 }, false],
    [{ cutDiff: 20, medianDiff: 0 }, false],
    [{ cutDiff: 20, medianDiff: 0, detail: 5 }, true],
    [{ cutDiff: 0, maxDiff: 120, medianDiff: 0 }, false],
  ]
  for (const [measured, isJump] of jumps)
    expect(detectJump({ ...LIVELY, cutAt: 40, ...measured }) !== null, JSON.stringify(measured)).toBe(isJump)
  // The same small movement counts for more in a picture with little detail, so a dark scene is
  // not taken for a lame one.
  const night = { ...LIVELY, meanDiff: 0.5, firstToLast: 7 }
  expect(motionScoreOf({ ...night, detail: 5 })).toBeGreaterThan(LEAST_SCORE)
  expect(motionScoreOf({ ...night, detail: 20 })).toBeLessThan(LEAST_SCORE)
})

test('a clip that jumps each time is the calmest of its takes, and no standing picture', async () => {
  // Both jump over a median of 3, so 40 is the smaller jump and the second take wins. The queue
  // would give a lively third one, but that attempt is kept for takes held to a closing picture.
  const calmer = { ...JUMPS, cutDiff: 40 }
  const { shots, notes } = await makeClips({ takes: [JUMPS, calmer] })
  expect(shots[0]).toMatchObject({ kind: 'video', path: '/clip2', warp: { maxDiff: 40 } })
  expect(notes.at(-1)).toMatch(/der ruhigere Versuch wird verwendet/)
})

test('each picture of a line gets its stretch of the recording', () => {
  // Two shots of 3 and 4 seconds share one line, so the second begins 3 seconds into the
  // recording.
  const planned = [3, 4].map((quantisedSeconds, index) => ({
    id: `s${index}`,
    lineId: 'l1',
    quantisedSeconds,
  }))
  const slice = (index: number, durationS: number) =>
    recordingSlice(planned[index] as never, planned as never, { durationS })
  // Of 6 seconds the second shot wants 4 and gets the 3 that are left. Of 3.4 seconds only 0.4
  // would be left for it, which is too little for a slice.
  expect([slice(0, 6), slice(1, 6), slice(1, 3.4)]).toEqual([
    { sourceIn: 0, duration: 3 },
    { sourceIn: 3, duration: 3 },
    null,
  ])
})

test('failures that differ only in ids and numbers are the same', () => {
  const [one, other] = ['a1b2c3d4e5 after 3.5 s', 'ffeeddccbb after 12 s'].map((text) =>
    errorSignature(new Error(`Request ${text}`)),
  )
  expect(one).toBe(other)
  // The code 402 is enough, even inside plain text. A 500 is an outage although its text speaks of
  // billing, and insufficient memory has nothing to do with money.
  expect(isBillingFault(new Error('fal.ai Seedance submit error (402): locked'))).toBe(true)
  expect(isBillingFault(new ServiceError('fal.ai', 'submit error (500): billing service down', 500))).toBe(
    false,
  )
  expect(isBillingFault(new Error('ComfyUI: insufficient memory for this size'))).toBe(false)
})

const brief = { ...DEFAULT_AUTO_BRIEF, prompt: 'Ein Fuchs', targetSeconds: 12 }
/**
 * Three actions in one scene give three shots, which is why the tests below expect three clips.
 */
const { storyboard } = storyboardFromModel(
  {
    title: 'Der Fuchs',
    entities: [{ id: 'fox', kind: 'character', name: 'Fuchs', descriptor: 'red' }],
    scenes: [
      {
        id: 'sc1',
        title: 'Wald',
        narration: [],
        shots: ['wakes up', 'runs off', 'falls asleep'].map((action) => ({ action, entity_ids: ['fox'] })),
      },
    ],
  },
  { brief },
)
/**
 * In the order of the film, so the tests can speak of the first, second and third shot by index.
 */
const ids = allShots(storyboard!).map(({ id }) => id)

interface Server {
  /** What the measurement says of each clip in turn, or why none came. */
  takes: (MotionScore | Error)[]
  engineId?: string
  more?: Partial<AutoDeps>
  clipOrders?: AutoVideoManifest['clipOrders']
  resume?: VideoClient['resume']
  film?: Storyboard
  /** Clips that are there already. */
  made?: AutoVideoManifest['assets']['shots']
}

/**
 * Runs the one step to its end and gathers what the tests look at. The list of takes is used up as
 * orders come in, so it must not be shared between calls.
 */
async function makeClips({
  takes,
  engineId = 'ltx-2.5-local',
  more,
  clipOrders,
  resume,
  film = storyboard!,
  made = {},
}: Server) {
  const events: AutoPhaseEvent[] = []
  const seeds: unknown[] = []
  const ends: unknown[] = []
  const motions = new Map<string, MotionScore>()
  // Takes the place of each service. The seed is noted before anything can fail, so the number of
  // seeds is the number of orders, failed ones included.
  const generate: VideoClient['generate'] = async (_, { seed, onJob, endImageBase64 }) => {
    seeds.push(seed)
    ends.push(endImageBase64)
    // The job is reported before the outcome, so an order that then throws is known to the run and
    // can be asked for later.
    onJob?.({ id: `job${seeds.length}` })
    const take = takes.shift() ?? LIVELY
    if (take instanceof Error) throw take
    motions.set(`/clip${seeds.length}`, take)
    return { url: `/clip${seeds.length}` }
  }
  const picture = { base64: 'QQ==', mimeType: 'image/png', dataUrl: 'data:image/png;base64,QQ==' }
  const deps = {
    projectPath: '/film',
    fs: filesInMemory().fs,
    tell: (event) => events.push(event),
    hasKey: () => true,
    clients: { comfy: { generate }, runway: { generate, resume }, kling: { generate } },
    localVideoOptions: { distilled: false, vramFreeMb: null },
    // Keeps the path as it is, so that the asset shows which order it came from, and calls each
    // video 4 seconds long.
    persist: async (path, kind) => ({
      mediaId: `m${path}`,
      url: path,
      path,
      duration: kind === 'video' ? 4 : 0,
    }),
    // A path that no order made, such as one from resume, is measured as a success without any
    // figures.
    measureMotion: async (path) => ({ success: true, ...motions.get(path)! }),
    frameOf: async () => picture,
    ...more,
  } as AutoDeps
  let state: AutoVideoManifest = {
    ...createManifest({ runId: 'r1', brief, storyboard: film, engineId }),
    estimate: {} as AutoVideoManifest['estimate'],
    clipOrders,
    assets: { shots: made, lines: {}, sfx: {} },
  }
  const asked: number[] = []
  // A fault is caught and returned as the end, so that tests can look at it beside the state that
  // was saved until then.
  const end = await runSteps<AutoVideoManifest, AutoDeps>({
    steps: [clips],
    state,
    world: deps,
    signal: new AbortController().signal,
    // Keeps the latest saved state, which is what would be left on the disk if the run ended here.
    save: async (saved) => {
      state = saved
    },
    async approve(costs) {
      // Agrees to whatever it costs and notes the sum, so the length of the list tells how often
      // somebody was asked.
      asked.push(costs.reduce((sum, { usd }) => sum + usd, 0))
      return true
    },
  }).catch((error: RunFault) => error)
  const { shots } = state.assets
  // Some events are warnings by their phase and others by their status; both are gathered in the
  // order they came.
  const notes = events.flatMap(({ phase, status, message }) =>
    [phase, status].includes('warning') ? [message] : [],
  )
  // Looked up by the ids of the common film, so a test with another film has to read the state or
  // the orders instead.
  return { end, shots: ids.map((id): ShotAsset | undefined => shots[id]), seeds, notes, state, asked, ends }
}

test('clips that stand or jump are made again with other seeds, and the better take is kept', async () => {
  const { shots, seeds, notes } = await makeClips({ takes: [STANDS, LIVELY, JUMPS, LIVELY] })
  // The first shot uses orders 1 and 2, the second 3 and 4. The third finds the queue empty and
  // gets a lively clip from order 5.
  expect(shots.map((shot) => shot!.path)).toEqual(['/clip2', '/clip4', '/clip5'])
  expect(new Set(seeds).size).toBe(5)
  expect(notes).toEqual([
    'Clip steht 4,0 s lang still (ab Bild 1) — neuer Versuch mit anderem Seed.',
    'Clip springt (Bild 50: 60 Graustufen gegen 3,0 im Mittel) — neuer Versuch mit anderem Seed.',
  ])
})

test('a picture that hardly moves is made again, unless its camera is to hold still', async () => {
  const calm = { ...LIVELY, meanDiff: 0.3, firstToLast: 2 }
  const asPlanned = (camera: string) => ({
    ...storyboard!,
    scenes: storyboard!.scenes.map((scene) => ({
      ...scene,
      shots: scene.shots.map((shot) => ({ ...shot, camera })),
    })),
  })
  // Only the first take is calm. With a moving camera it is made again, which makes 4 orders for
  // three shots; with a still one it is kept and there are 3.
  for (const [camera, clips] of [['push in', 4] as const, [STILL_CAMERA, 3] as const])
    expect((await makeClips({ takes: [calm], film: asPlanned(camera) })).seeds, camera).toHaveLength(clips)
})

test('a take that is there stays when a livelier one can’t be had', async () => {
  vi.useFakeTimers({ shouldAdvanceTime: true, advanceTimeDelta: 2000 })
  const broken = () => new Error('Knoten 7 fehlt')
  // Two errors for one retake, because a failing order is tried a second time before it is given
  // up. That is why the next shot gets /clip4.
  const { shots, notes } = await makeClips({ takes: [STANDS, broken(), broken()] })
  vi.useRealTimers()
  expect(shots.map((shot) => shot!.path)).toEqual(['/clip1', '/clip4', '/clip5'])
  expect(notes).toContainEqual(expect.stringMatching(/Knoten 7 fehlt.*der vorige Clip bleibt/))
})

test('a still stands in for a clip that never works, and keeps nobody from being tried', async () => {
  vi.useFakeTimers({ shouldAdvanceTime: true, advanceTimeDelta: 2000 })
  const broken = () => new Error('Knoten 7 fehlt')
  // The first shot works, the second fails twice and becomes a still, and the third is ordered as
  // usual: 1 + 2 + 1 orders.
  const { shots, seeds, state } = await makeClips({ takes: [LIVELY, broken(), broken(), LIVELY] })
  vi.useRealTimers()
  expect(shots.map((shot) => shot!.kind)).toEqual(['video', 'image', 'video'])
  expect(seeds).toHaveLength(4)
  expect(state.failures).toMatchObject([{ shotId: ids[1] }])
})

test('half a clip, or an error page in its place, is fetched once more and then no clip; its order stays', async () => {
  // The first answer is a file that can't be decoded, the second a clip that is cut short at 20
  // pictures. Neither is good enough to be kept.
  const answers = [
    { success: false, error: 'fewer than two frames decoded' },
    { success: true, ...LIVELY, frames: 20 },
  ]
  const measureMotion = vi.fn(async (path: string) =>
    path === '/clip1' ? answers.shift() : { success: true, ...LIVELY },
  )
  const engineId = 'gen4.5'
  // Fetching again leads to the same path, so the second look at /clip1 gets the second answer.
  const resume = async () => '/clip1'
  const more = { measureMotion } as unknown as Partial<AutoDeps>
  const { shots, seeds, state, notes } = await makeClips({ takes: [], engineId, resume, more })
  expect(shots.map((shot) => shot!.kind)).toEqual(['image', 'video', 'video'])
  // One order for each shot: the broken clip is fetched anew from its job but not ordered again.
  expect(seeds).toHaveLength(3)
  expect(measureMotion.mock.calls.filter(([path]) => path === '/clip1')).toHaveLength(2)
  expect(notes).toContainEqual(expect.stringContaining('nicht abspielen'))
  // The order of the first shot outlives the still that stands in for it, so its clip can still be
  // asked for later.
  expect(Object.keys(state.clipOrders ?? {})).toEqual([ids[0]])
})

test('a card without room ends the run at once, with another engine to offer', async () => {
  // The queue holds a single error, so any further order would have succeeded. The one seed shows
  // that neither a retry nor the next shot was begun.
  const { end, seeds } = await makeClips({ takes: [new Error('CUDA error: out of memory')] })
  expect(end).toMatchObject({ fault: { faultCode: 'vram', engineId: 'ltx-2.5-local' } })
  expect(seeds).toHaveLength(1)
})

test('a disk without room ends the run before more is made that nobody can keep', async () => {
  // Fails when the clip is stored, after the service has delivered. The text of the error has to
  // be enough to recognise a full disk.
  const persist = () => Promise.reject(new Error('ENOSPC: no space left on device, write'))
  const { end, seeds } = await makeClips({ takes: [], more: { persist } })
  expect(end).toMatchObject({ fault: { faultCode: 'disk' } })
  expect(seeds).toHaveLength(1)
})

test('a server that hangs is started anew once', async () => {
  // Recognised by its code; the message plays no part.
  const hangs = () => Object.assign(new Error('keine Antwort'), { faultCode: 'stalled' })
  const restartLocalServer = vi.fn(async () => true)
  const well = await makeClips({ takes: [hangs()], more: { restartLocalServer } })
  expect(well.shots.map((shot) => shot!.kind)).toEqual(['video', 'video', 'video'])
  // The first hang leads to the restart, the second fails the first shot, and the third fails the
  // next shot without another restart. Two stalls in a row end the run.
  const { end } = await makeClips({ takes: [hangs(), hangs(), hangs()], more: { restartLocalServer } })
  expect(end).toMatchObject({ fault: { faultCode: 'comfy-stalled' } })
  // Once for each of the two runs, as the leave to restart is not carried from one to the next.
  expect(restartLocalServer).toHaveBeenCalledTimes(2)
})

test('a clip goes on where the film leaves the one before, which its service made longer than wanted', async () => {
  // Four shots, each with a short line of its own, which gives them a planned length below the 4
  // seconds that the stored clips have.
  const words = Array.from({ length: 4 }, () => 'Er wacht auf.')
  const narration = words.map((text) => ({ text }))
  const shots = words.map((_, index) => ({ action: 'runs', entity_ids: ['fox'], narration_index: index }))
  const model = { title: 'x', entities: storyboard!.entities, scenes: [{ narration, shots }] }
  // Without cuts each shot goes on from the one before, so a picture of that clip is needed.
  const film = assignShotJoins(storyboardFromModel(model, { brief }).storyboard!, { cuts: false })
  const picture = { base64: 'QQ==', mimeType: 'image/png', dataUrl: '' }
  const frameOf = vi.fn<AutoDeps['frameOf'] & object>(async () => picture)
  await makeClips({ takes: [], engineId: 'kling-v2-master', film, more: { frameOf } })
  // Pictures are asked for by name, such as first or last, or by a time in seconds. The first time
  // asked for is where the next clip takes over.
  const place = frameOf.mock.calls.map(([, position]) => position).find((at) => typeof at === 'number')
  // Within 0.05 seconds. The end of the file would be near 4, and the film never shows that part.
  expect(place).toBeCloseTo(2.95, 1)
})

/**
 * At picture 95 of 97 the jump lies at the closing picture, so the retake goes without it.
 */
const JUMPS_AT_END = { ...JUMPS, cutAt: 95 }
// After the takes come the closing pictures that were sent and the number of notes about a cut.
// The first row is held to the next clip and needs no note. In the second the held take jumps and
// a free one replaces it. In the third the engine is sent no closing picture at all.
test.each([
  ['ltx-2.5-local', 'at once', [], ['first of /next'], 0],
  ['ltx-2.5-local', 'only when it need not', [JUMPS_AT_END], ['first of /next', undefined], 1],
  ['hunyuan-1.5-local', 'at once', [], [undefined], 1],
])(
  'a clip that is made again meets the one behind it, or tells of the cut there: %s, well %s',
  async (engineId, _, takes, end, told) => {
    const film = assignShotJoins(storyboard!, { cuts: false })
    const clip = (path: string) => ({ path, kind: 'video', start: 'chain', durationS: 4 }) as ShotAsset
    // The clips on both sides are there already, so only the middle shot is ordered and the ends
    // belong to it alone.
    const { ends, notes, state } = await makeClips({
      takes,
      engineId,
      film: { ...film, brief: { ...film.brief, cuts: false } },
      made: { [ids[0]!]: clip('/before'), [ids[2]!]: clip('/next') },
      more: {
        // The picture says which place of which file it is, so the test can tell the first picture
        // of the next clip from others.
        frameOf: async (path, at) => ({ base64: `${at} of ${path}`, mimeType: 'image/png', dataUrl: '' }),
      },
    })
    expect(state.assets.shots[ids[1]!]!.start).toBe('chain')
    expect(ends).toEqual(end)
    expect(notes.filter((note) => note?.includes('ein Schnitt zu sehen'))).toHaveLength(told)
  },
)

test('takes that are paid for stay within what was agreed to', async () => {
  // More standing clips than could be used: if retakes were allowed, the number of orders would
  // rise above three.
  const { seeds, asked } = await makeClips({ takes: Array(9).fill(STANDS), engineId: 'gen4.5' })
  // Of three clips a quarter is no whole one.
  expect(seeds).toHaveLength(3)
  expect(asked).toHaveLength(1)
})

// The numbers are the clips already made out of eight, and the takes that the first of these
// needed. One clip left is too few for another take and four are enough, unless two extra takes
// were used up before.
test.each([
  ['a new film', 0, 1, true],
  ['one clip that is made again', 7, 1, false],
  ['a film that goes on', 4, 1, true],
  ['a film that goes on after two such takes', 4, 3, false],
])('what was agreed to is enough for another take of a clip: %s', (_, made, takes, isEnough) => {
  const shots = Array.from({ length: 8 }, () => ({ action: 'runs', entity_ids: ['fox'] }))
  const model = { title: 'x', entities: storyboard!.entities, scenes: [{ narration: [], shots }] }
  const film = storyboardFromModel(model, { brief }).storyboard!
  const done = allShots(film).slice(0, made)
  const run = createManifest({ runId: 'r1', brief, storyboard: film, engineId: 'gen4.5' })
  const state = () => ({
    ...run,
    assets: {
      ...run.assets,
      shots: Object.fromEntries(done.map(({ id }, at) => [id, { takes: at ? 1 : takes } as ShotAsset])),
    },
  })
  const work = startWork({} as AutoDeps, { state } as StepControl<AutoVideoManifest>)
  // Asked for the last shot, which is still to be made in each row.
  expect(work.mayRetake(work.planned.at(-1)!)).toBe(isEnough)
  // Nobody is asked to agree to what can't be made.
  const costs = clips.cost!({ ...state(), estimate: {} as AutoVideoManifest['estimate'] }, {} as AutoDeps)
  // The further takes are a cost of their own, listed only when one may be made. The estimate and
  // the work must agree on this.
  expect(costs.map(({ what }) => what)).toEqual(['Clips', ...(isEnough ? [expect.any(String)] : [])])
})

test('a clip that a service works on already is waited for, and never ordered and paid again', async () => {
  vi.useFakeTimers({ shouldAdvanceTime: true, advanceTimeDelta: 2000 })
  const order = { engineId: 'gen4.5', job: { id: 'before' }, seed: 7 }
  const looks: unknown[] = []
  // The first shot has an order from before and is only fetched. The second times out as job1 and
  // is fetched late. The third fails as job2, is refused when asked for again, and is ordered anew
  // as the third order.
  const { shots, seeds, state } = await makeClips({
    engineId: 'gen4.5',
    clipOrders: { [ids[0]!]: order },
    takes: [new Error('Runway Timeout (5 Min.)'), new Error('Der Auftrag ist fehlgeschlagen')],
    async resume(job) {
      looks.push(job)
      if ((job as { id: string }).id === 'job2') throw new Error('Der Auftrag ist fehlgeschlagen')
      return `/late${looks.length}`
    },
  })
  vi.useRealTimers()
  // One from before, one that came late, and one that failed and had to be ordered anew.
  expect(shots.map((shot) => shot!.kind)).toEqual(['video', 'video', 'video'])
  // Three orders for two shots, as the first shot needed none.
  expect(seeds).toHaveLength(3)
  expect(looks).toEqual(expect.arrayContaining([{ id: 'before' }, { id: 'job1' }, { id: 'job2' }]))
  // Each order is dropped once its clip is kept; one left over would be asked for again in the
  // next run.
  expect(state.clipOrders).toEqual({})
})

test('a service whose answers are of no use is paid once for each clip', async () => {
  const useless = new NoResultError('Runway', 'Runway returned no address of a file')
  // A result without a file is not ordered a second time, unlike other failures, since the service
  // has done its work. Many more errors wait in the queue than the three that are used.
  const { seeds } = await makeClips({ engineId: 'gen4.5', takes: Array(20).fill(useless) })
  expect(seeds).toHaveLength(ids.length)
})

test.each([
  ['fails for a long time', 500],
  ['was given the key of another account', 404],
])('a service that %s is paid once, and gives its clips when it is back', async (_, status) => {
  vi.useFakeTimers({ shouldAdvanceTime: true, advanceTimeDelta: 2000 })
  // The order was taken and only asking for it fails, so the job stays worth waiting for.
  const outage = new ServiceError('Runway', `Runway poll error (${status})`, status, {})
  const resume = vi.fn<NonNullable<VideoClient['resume']>>().mockRejectedValue(outage)
  // Each shot is ordered once, fails, and can't be fetched either. What matters from this run is
  // the orders that it leaves behind.
  const away = await makeClips({ engineId: 'gen4.5', takes: ids.map(() => outage), resume })
  // Older versions wrote no time down.
  const dated = mapValues(away.state.clipOrders!, (order) => ({ ...order, at: undefined }))
  // Asks for the undated orders while the service is still away. None may be dropped for lacking a
  // time, or the next run would have nothing to fetch.
  const { clipOrders } = (await makeClips({ engineId: 'gen4.5', takes: [], resume, clipOrders: dated })).state
  resume.mockResolvedValue('/late')
  const back = await makeClips({ engineId: 'gen4.5', takes: [], resume, clipOrders })
  // By then the service has thrown them away.
  vi.setSystemTime(Date.now() + 4 * 24 * 3600_000)
  // The service would still answer here, but after four days the orders count as expired, so each
  // clip is ordered anew.
  const late = await makeClips({ engineId: 'gen4.5', takes: [], resume, clipOrders })
  vi.useRealTimers()
  // Three orders at first, none while the old ones can be fetched, and three again once they are
  // too old.
  expect([away, back, late].map(({ seeds }) => seeds.length)).toEqual([ids.length, 0, ids.length])
  expect(back.shots.map((shot) => shot!.kind)).toEqual(ids.map(() => 'video'))
})
