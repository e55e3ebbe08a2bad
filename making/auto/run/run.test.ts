/*
 * Runs automatic films against a project, a disk and a desktop API that live in memory, then
 * checks the outcome, the tracks and the manifest left behind. `beforeEach` puts a fresh `disk`
 * and `files` in place, and the helpers and tests share both. `interrupted` builds a manifest, and
 * `goOn` stores it, looks it up as the unfinished one and has a run registry resume it. A few
 * tests skip the run and call the check for lost files, the check for holes or a step's cost
 * directly.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { clip, project, track } from '@/common/editing/testing'
import type { TimelineClip } from '@/common/project'
import { stubPageStorage } from '@/making/chat/storage/testing'
import { createRunRegistry } from '@/making/runs'
import { allShots, storyboardFromModel } from '@/making/script'
import { currentProject, readFilm } from '@/making/world/projects'
import { openEditor, projectInMemory } from '@/making/world/projects/testing'
import { type AutoVideoManifest, DEFAULT_AUTO_BRIEF, runBackgroundAuto } from '..'
import { checkWhole } from '../commit/material'
import type { AutoDeps } from '../deps'
import { findUnfinishedManifest, manifestPath } from '../manifest'
import { filesInMemory } from '../manifest/testing'
import { AUTO_STEPS } from '../steps'
import { withoutLostFiles } from './lost'

const path = '/projects/film'

const brief = { ...DEFAULT_AUTO_BRIEF, prompt: 'Ein Fuchs', targetSeconds: 12 }
/**
 * Three shots in one scene. With lines, each shot points at its sentence by a number from 1, so
 * three lines are needed; with an empty list the field is left out and nothing is spoken.
 */
const filmOf = (lines: string[], order = brief) =>
  storyboardFromModel(
    {
      title: 'Der Fuchs',
      entities: [{ id: 'fox', kind: 'character', name: 'Fuchs' }],
      scenes: [
        {
          id: 'sc1',
          title: 'Wald',
          narration: lines.map((text) => ({ speaker: 'fox', text })),
          shots: ['wacht auf', 'läuft los', 'schläft ein'].map((action, index) => ({
            action,
            entity_ids: ['fox'],
            ...(lines.length > 0 && { sentence: index + 1 }),
          })),
        },
      ],
    },
    { brief: order },
  ).storyboard
const storyboard = filmOf([])

/** A run as an earlier version left it: script and clips, nothing about steps. */
function interrupted(): AutoVideoManifest {
  // Every shot of the script gets a finished clip of 4 s, so three of them fill the 12 s of the
  // brief and nothing is left to make.
  const shots = allShots(storyboard!).map(({ id }) => {
    const file = `${path}/${id}.mp4`
    return [id, { mediaId: `m_${id}`, url: file, path: file, kind: 'video', durationS: 4, engineId: null }]
  })
  // The cast hides that `steps`, `failures`, `lines` and `sfx` are absent. Tests that call a
  // function directly add the ones they need.
  return {
    version: 1,
    runId: 'r1',
    phase: 'video',
    brief,
    storyboard,
    assets: { shots: Object.fromEntries(shots) },
  } as unknown as AutoVideoManifest
}

let disk: ReturnType<typeof projectInMemory>
/**
 * The same record that the stubbed file API writes to: a test can plant a file here before a run
 * and read here what the run has saved.
 */
let files: Record<string, string | Uint8Array>
beforeEach(() => {
  stubPageStorage()
  disk = projectInMemory(path)
  const memory = filesInMemory()
  files = memory.files
  // Wraps a plain file function in the reply shape of the desktop API. Work that returns nothing
  // adds no fields, since spreading undefined is harmless.
  const answered =
    (work: (...given: string[]) => Promise<unknown>) =>
    async (...given: string[]) => ({
      success: true,
      ...((await work(...given)) as object),
    })
  // Counts up within a test, so that each imported file gets an id of its own: `asset_1`,
  // `asset_2` and so on.
  let imported = 0
  vi.stubGlobal('desktopApi', {
    ...disk.api,
    system: { getPath: async () => null },
    assetAPI: {
      ...disk.api.assetAPI,
      // The path comes back relative to the project: the folder and the slash after it are cut
      // off, so `/projects/film/a.mp4` becomes `a.mp4`.
      import: async (_: string, file: string) => ({
        success: true,
        uuid: `asset_${++imported}`,
        metadata: { local_path: file.slice(path.length + 1) },
      }),
    },
    fs: {
      exists: async (file: string) => ({ exists: await memory.fs.exists(file) }),
      // Reading fails unless a test calls `readsFiles`. A run that has to find other manifests by
      // itself needs that call first.
      readFile: async (file: string) => ({ success: false, error: file }),
      writeFile: answered(memory.fs.writeFile as never),
      mkdir: answered(memory.fs.mkdir as never),
    },
  })
})
// Both outlast a test unless they are reset: the next one would start with a project still open or
// with the old API.
afterEach(() => {
  currentProject.set(null)
  vi.unstubAllGlobals()
})

/** As a chat takes up a run that it finds in the project. */
async function goOn(run: AutoVideoManifest, createDeps?: Parameters<typeof runBackgroundAuto>[1] & object) {
  // The manifest and the clips' files have to be there before the lookup below. What the clips
  // contain doesn't matter, only that they exist.
  files[manifestPath(path, run.runId)] = JSON.stringify(run)
  for (const clip of Object.values(run.assets.shots)) files[clip.path] = 'clip'
  // Every call has a registry of its own, so two calls at once behave like two chats that know
  // nothing of each other.
  const started = createRunRegistry().startRun({
    kind: 'auto',
    chatId: 'chat',
    projectPath: path,
    prompt: brief.prompt,
    brief: { ...brief },
    resume: await findUnfinishedManifest(filesInMemory(files).fs, path),
    // In spite of its name, `createDeps` is the whole options object. It is spread last and may
    // therefore replace `graceMs` as well.
    runner: (args) => runBackgroundAuto(args, { graceMs: 0, ...createDeps }),
  })!
  return started.finished
}

/**
 * Start and duration of every clip, track after track. An empty list means that no track holds a
 * clip.
 */
const places = (tracks: readonly { clips: readonly { start: number; duration: number }[] }[]) =>
  tracks.flatMap(({ clips }) => clips.map(({ start, duration }) => [start, duration]))
const ROW = [
  [0, 4],
  [4, 4],
  [8, 4],
]

/** Runs find what others have left. */
function readsFiles() {
  // Replaces `readFile` alone and keeps the rest of the stub, so it must come after `beforeEach`
  // has set that up. It reads from the same `files`.
  const { fs } = filesInMemory(files)
  const readFile = async (file: string) => ({ success: true, data: await fs.readFile(file) })
  vi.stubGlobal('desktopApi', { ...globalThis.desktopApi, fs: { ...globalThis.desktopApi!.fs, readFile } })
}

test.each([
  ['a no', 'is given up'],
  ['a stop', 'can still be had'],
])('a film of long ago asks by its name whether it goes on; after %s it %s', async (end, outcome) => {
  readsFiles()
  const run = interrupted()
  // `goOn` only hands back the end of a run. Here the registry itself is needed, to answer the
  // question while the run waits.
  files[manifestPath(path, run.runId)] = JSON.stringify(run)
  const registry = createRunRegistry()
  const { finished } = registry.startRun({
    kind: 'auto',
    chatId: 'chat',
    projectPath: path,
    brief: { ...brief, needsYes: true },
    resume: await findUnfinishedManifest(filesInMemory(files).fs, path),
    runner: (args) => runBackgroundAuto(args, { graceMs: 0 }),
  })!
  // The question comes up some time after the start, so this tries again until the job has a gate.
  const gate = await vi.waitFor(() => {
    const [job] = registry.getSnapshot().jobs
    expect(job?.gate).not.toBeNull()
    return job!.gate!
  })
  expect(gate.estimate?.question).toMatch(/^Soll „Der Fuchs“ weitergehen\? .*aufgegeben/)
  // A no answers the question through its message, while a stop cancels the job and leaves the
  // question unanswered. Only the no keeps the film from being found as unfinished afterwards.
  if (end === 'a no') registry.decideGateByMessage(gate.msgId, false)
  else registry.cancel(registry.getSnapshot().jobs[0]!.id)
  await finished
  const left = await findUnfinishedManifest(filesInMemory(files).fs, path)
  expect(left?.runId).toBe(outcome === 'is given up' ? undefined : 'r1')
})

test('a film that one chat makes is not made by a second one, too', async () => {
  let begin = () => {}
  // Holds the first run in the middle of its work: the promise stays open until `begin` rejects
  // it. `begin` is set as soon as `createDeps` is called, which is why the test waits for that
  // call.
  const createDeps = vi.fn(() => new Promise<never>((_, reject) => (begin = () => reject(new Error('Ende')))))
  const first = goOn(interrupted(), { createDeps })
  await vi.waitFor(() => expect(createDeps).toHaveBeenCalled())
  expect(await goOn(interrupted())).toMatchObject({
    outcome: 'error',
    error: 'An diesem Film wird gerade in einem anderen Chat gearbeitet.',
  })
  begin()
  await first
  // The film is free again once the first run has ended, even though that one ended with an error.
  expect(await goOn(interrupted())).toMatchObject({ outcome: 'done' })
})

test('a run that has all its clips needs no engine any more: they go into the project’s file', async () => {
  // No services are passed in and no editor is open, so the film has to reach the project's file
  // without either.
  expect(await goOn(interrupted())).toMatchObject({ outcome: 'done', headless: true })
  expect(places(disk.file().tracks)).toEqual(ROW)
  const saved: AutoVideoManifest = JSON.parse(String(files[manifestPath(path, 'r1')]))
  expect(saved.phase).toBe('done')
  // Killed right before that was written, it doesn't put its film there once more.
  const again = () => goOn({ ...saved, phase: 'video', steps: undefined })
  // Phase and steps are set back, so the manifest no longer tells that the film was placed. That
  // has to be recognised from the project: still three clips, not six.
  expect((await again()).outcome).toBe('done')
  expect(places(disk.file().tracks)).toEqual(ROW)
  // Nor when its clips lie in a composition by then.
  const { tracks, media = [] } = disk.file()
  // Moves the finished tracks into a second composition and leaves the main one empty. If only the
  // main one were searched, the three clips would be put there again.
  const film = project([], { media })
  const scene = { ...film.compositions[0]!, id: 'scene', tracks }
  disk.write({ ...film, compositions: [...film.compositions, scene] })
  expect((await again()).outcome).toBe('done')
  expect(places(disk.file().tracks)).toEqual([])
})

test.each([
  ['is made', {}, 'done'],
  [
    'can’t begin',
    {
      async createDeps() {
        throw new Error('Kein Netz')
      },
    },
    'video',
  ],
])('what becomes of a film’s former order once that %s', async (_, services, phase) => {
  readsFiles()
  const run = interrupted()
  // The former order lies in the same project, and the new brief names it in `replaces`. It is
  // closed only when the new film is done; when the services can't be set up it stays at `video`
  // and can be resumed.
  files[manifestPath(path, 'r0')] = JSON.stringify({ ...run, runId: 'r0', updatedAt: '2020' })
  await goOn({ ...run, brief: { ...brief, replaces: ['r0'] } }, services)
  expect(JSON.parse(String(files[manifestPath(path, 'r0')]))).toMatchObject({ phase })
})

test('a film that is stopped at once has left its order', async () => {
  const createDeps = () => Promise.reject(new Error('Gestoppt'))
  const run = {
    kind: 'auto',
    chatId: 'chat',
    projectPath: path,
    prompt: 'Ein Wal',
    brief: { ...brief },
  } as const
  // There is no manifest to resume, and the services fail at once. The order must have been saved
  // before that, or nothing could be found below.
  await createRunRegistry().startRun({ ...run, runner: (args) => runBackgroundAuto(args, { createDeps }) })!
    .finished
  const left = await findUnfinishedManifest(filesInMemory(files).fs, path)
  expect(left?.brief).toMatchObject({ prompt: 'Ein Wal', targetSeconds: 12 })
})

test('an editor that is open takes the film as one step', async () => {
  const { history } = openEditor(path, project([]))
  expect(await goOn(interrupted())).toMatchObject({
    outcome: 'done',
    headless: false,
    summary: { title: expect.any(String), clipCount: expect.any(Number), appliedCount: expect.any(Number) },
  })
  expect(places(history.getState().tracks)).toEqual(ROW)
  // A single undo has to take away all three clips, which shows that they came in as one step. The
  // project's file is not written meanwhile.
  history.undo()
  expect(places(history.getState().tracks)).toEqual([])
  expect(disk.saves).toEqual([])
})

test('clips whose files are gone are made again, unless the film stands already', async () => {
  const run = { ...interrupted(), assets: { ...interrupted().assets, lines: {}, sfx: {} } }
  // Only the first clip loses its file; the other two stay on the disk.
  const [lost, ...kept] = Object.keys(run.assets.shots)
  const { fs } = filesInMemory(Object.fromEntries(kept.map((id) => [`${path}/${id}.mp4`, 'clip'])))
  const after = (...done: string[]) =>
    withoutLostFiles(
      fs,
      { ...run, steps: { done: ['speech', 'clips', 'finish', ...done], approvedUsd: 9 } },
      async () => project([]),
    )
  // They cost once more: that is asked for, too.
  expect((await after()).steps).toEqual({ done: ['speech'], approvedUsd: 0 })
  expect(Object.keys((await after()).assets.shots)).toEqual(kept)
  // With `commit` done the film already stands in the project, and the clip keeps its entry
  // although its file is gone.
  expect(Object.keys((await after('commit')).assets.shots)).toContain(lost)
})

test('a film that failed for want of clips makes them when it goes on', async () => {
  const { assets, ...run } = interrupted()
  const [[id, shot]] = Object.entries(assets.shots) as [[string, (typeof assets.shots)[string]]]
  // The one clip there is has its file, so nothing is lost here. The steps from `clips` on are
  // reopened because two of the three shots have no clip at all.
  const { fs } = filesInMemory({ [shot.path]: 'clip' })
  const steps = { done: ['speech', 'clips', 'finish', 'music'], approvedUsd: 0 }
  const left = { ...run, assets: { shots: { [id]: shot }, lines: {}, sfx: {} }, steps }
  const resumed = await withoutLostFiles(fs, left, async () => project([]))
  expect(resumed.steps!.done).toEqual(['speech'])
  expect(Object.keys(resumed.assets.shots)).toEqual([id])
})

test('a film with too many holes is none, and another engine can fill them', () => {
  const { assets, ...run } = interrupted()
  const [[id, shot]] = Object.entries(assets.shots) as [[string, (typeof assets.shots)[string]]]
  const holed = {
    ...run,
    failures: [],
    engineId: 'gen4.5',
    assets: { shots: { [id]: shot }, lines: {}, sfx: {} },
  }
  // A key is reported for every service, so the alternative offered in the error does not depend
  // on which keys are set.
  const check = () => checkWhole(holed, { hasKey: () => true })
  expect(check).toThrow(/^Von 3 geplanten Clips 2 fehlen ganz/)
  expect(check).toThrow(
    expect.objectContaining({
      fault: expect.objectContaining({ alternative: expect.objectContaining({ id: 'ltx-2.5-local' }) }),
    }),
  )
})

test('what a service makes already, and was paid for, is no part of the price', () => {
  const { assets, ...run } = interrupted()
  const [id] = Object.keys(assets.shots)
  const left = { ...run, engineId: 'gen4.5', estimate: {}, assets: { shots: {}, lines: {}, sfx: {} } }
  const priceOf = (clipOrders: object) => {
    const ordered = { ...left, clipOrders } as unknown as AutoVideoManifest
    return AUTO_STEPS.find((step) => step.id === 'clips')!.cost!(ordered, {} as AutoDeps)[0]!.usd
  }
  const whole = priceOf({})
  // Three clips cost the same, and one is already on order with this engine: two thirds of the
  // price remain. An order with a different engine saves nothing.
  expect(priceOf({ [id!]: { engineId: 'gen4.5' } })).toBeCloseTo((whole * 2) / 3, 5)
  expect(priceOf({ [id!]: { engineId: 'another' } })).toBe(whole)
})

test.each([
  ['puts the clip in its place', false],
  ['makes none where its picture was deleted', true],
])('a film that lacks a clip says so, and “weiter” %s', async (_, isDeleted) => {
  const { assets, ...run } = interrupted()
  const gap = Object.keys(assets.shots)[1]!
  const { [gap]: __, ...shots } = assets.shots
  const picture = { base64: 'QQ==', mimeType: 'image/png', dataUrl: 'data:image/png;base64,QQ==' }
  // Replaced later by one that succeeds. The services call it through an arrow function, so the
  // second run gets the new one without being set up again.
  let generate = async (): Promise<{ url: string }> => Promise.reject(new Error('Abgelehnt'))
  const services = {
    createDeps: async (request: object) =>
      ({
        ...request,
        fs: filesInMemory(files).fs,
        hasKey: () => true,
        clients: { comfy: { generate: () => generate() } },
        localVideoOptions: { distilled: false, vramFreeMb: null },
        frameOf: async () => picture,
        // Stores the result as a file in memory and uses its kind as the media id. A video lasts 4
        // s like the clips beside it, so the row keeps its timing.
        persist: async (_: string, kind: string) => {
          const file = `${path}/${kind}-neu.${kind === 'video' ? 'mp4' : 'png'}`
          files[file] = kind
          return { mediaId: kind, url: file, path: file, duration: kind === 'video' ? 4 : 0 }
        },
      }) as unknown as AutoDeps,
  }
  // Everything before `clips` counts as done, so the run begins with the clip that is lacking.
  const done = AUTO_STEPS.slice(
    0,
    AUTO_STEPS.findIndex(({ id }) => id === 'clips'),
  ).map(({ id }) => id)
  const vlog = { ...run.brief, videoTypeId: 'vlog', subtitles: true }
  const lines = ['Ich bin wach.', 'Jetzt laufe ich los.', 'Gute Nacht.']
  const begun = {
    ...run,
    brief: vlog,
    storyboard: filmOf(lines, vlog),
    assets: { shots, lines: {}, sfx: {} },
    failures: [],
    steps: { done, approvedUsd: 9 },
  }
  // The clock is faked for the first run alone, the one whose clip is refused. It still moves on
  // by itself, so waiting on a timer doesn't hang.
  vi.useFakeTimers({ shouldAdvanceTime: true, advanceTimeDelta: 2000 })
  const { outcome, error } = await goOn(begun, services)
  vi.useRealTimers()
  // The run ends with an error although the film is already in the project, with a picture in the
  // gap. That leaves it open to be continued.
  expect([outcome, error]).toEqual([
    'error',
    expect.stringMatching(/ein Clip fehlt noch: Szene 1, Bild 2.*weiter/),
  ])
  // These read the disk anew at each call, so the same helpers serve before and after the second
  // run.
  const film = () => disk.file().tracks.filter(({ type }) => type === 'video')
  const kinds = () => film().flatMap(({ clips }) => clips.map(({ type }) => type))
  const texts = () =>
    disk
      .file()
      .tracks.filter(({ type }) => type === 'text')
      .flatMap(({ clips }) => clips)
  const captions = () => texts().map(({ props }) => props?.text)
  expect(kinds()).toEqual(['video', 'image', 'video'])
  // Kept for later: the clip must take over exactly the place and length of the picture.
  const row = places(film())
  // Nobody says yet what belongs to the missing clip.
  expect(captions()).toEqual(['Ich bin wach', 'Gute Nacht'])

  const ordered = vi.fn(async () => ({ url: '/clip' }))
  generate = ordered
  const now = await readFilm(path, disk.api)
  // Stands for a change by hand between the two runs. The caption that is added later must be
  // yellow too, so it has to follow the look of those already there.
  const yellow = (clip: TimelineClip) =>
    clip.type === 'text' ? { ...clip, props: { ...clip.props, color: 'yellow' } } : clip
  const byHand = ({ clips, ...one }: (typeof now.tracks)[number]) => ({
    ...one,
    clips: clips.filter(({ type }) => !isDeleted || type !== 'image').map(yellow),
  })
  disk.write({ ...now, tracks: now.tracks.map(byHand) })
  // Read again from the files, because the first run has saved its own state since `begun`.
  const left = await findUnfinishedManifest(filesInMemory(files).fs, path)
  expect(await goOn(left!, services)).toMatchObject({ outcome: 'done', error: null })
  const made = [['video', 'video', 'video'], row]
  expect([kinds(), places(film())]).toEqual(
    isDeleted
      ? [
          ['video', 'video'],
          [row[0], row[2]],
        ]
      : made,
  )
  // With the picture deleted, nothing is ordered and the two captions stay as they are. Otherwise
  // one clip is ordered and brings the third caption.
  expect([ordered.mock.calls.length, captions().length]).toEqual(isDeleted ? [0, 2] : [1, 3])
  expect(texts().every(({ props }) => props?.color === 'yellow')).toBe(true)
  expect(await findUnfinishedManifest(filesInMemory(files).fs, path)).toBeNull()
})

test.each([
  ['in a composition', 'is as loud as those beside it', {}, ['video', 100], []],
  ['on a locked track', 'lies among the media, which is told', { locked: true }, ['image', 0], ['läuft los']],
])('a clip that comes later for a picture %s %s', async (_, __, lock, shown, told) => {
  const run = interrupted()
  const [beside, late] = Object.entries(run.assets.shots)
  // The picture is silent at 0 and its neighbour is at 100. The clip must end up at 100, so its
  // volume can't come from the picture it replaces.
  const clips = [
    clip('beside', 0, 4, { mediaId: beside![1].mediaId, props: { volume: 100 } }),
    clip('picture', 4, 4, { type: 'image', mediaId: 'picture', props: { volume: 0 } }),
  ]
  const film = project([])
  const scene = { ...film.compositions[0]!, id: 'scene', tracks: [{ ...track('v', clips), ...lock }] }
  disk.write({ ...film, compositions: [...film.compositions, scene] })
  // Only `complete` is left to do. `standIns` tells it which medium holds the place of the second
  // shot.
  const done = AUTO_STEPS.map(({ id }) => id).filter((id) => id !== 'complete')
  const { outcome, warnings } = (await goOn({
    ...run,
    failures: [],
    standIns: { [late![0]]: 'picture' },
    steps: { done, approvedUsd: 0 },
  })) as { outcome: string; warnings: string[] }
  expect(outcome).toBe('done')
  const { compositions } = await readFilm(path, disk.api)
  const now = compositions.find(({ id }) => id === 'scene')!.tracks[0]!.clips[1]!
  expect([now.type, now.props?.volume]).toEqual(shown)
  // The list is compared as a whole: one warning comes in both cases, and the locked track adds
  // one before it that names the shot by its action.
  expect(warnings).toEqual([...told.map((name) => expect.stringContaining(name)), expect.any(String)])
})
