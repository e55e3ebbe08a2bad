/*
 * Checks the way of saved items from a run into the library and back into a new message. The first
 * tests use plain data: chips, styles, replay of plans, upload names and save refs. The last two
 * run `saveFromRun` against a stubbed desktop bridge, once with a gateway that has forgotten
 * everything and once with videos missing on disk.
 */
import { afterEach, expect, test, vi } from 'vitest'
import {
  chipsForItem,
  type SavedItem,
  savedReferenceFor,
  savedSpecFor,
  saveFromRun,
  saveRefFor,
  styleDataWithoutWords,
  uniqueUploadNames,
} from '.'

/**
 * The cast lets a test give only the fields that it needs.
 */
const item = (fields: Partial<SavedItem>): SavedItem =>
  ({ id: 'x', name: 'Hafen', thumbnail: 'data:', files: [], ...fields }) as SavedItem

/**
 * The roles are mixed and one file has no name of its own, so the tests cover sorting by role as
 * well as the name taken from the path.
 */
const PLAN = item({
  kind: 'editing_plan',
  files: [
    { role: 'edited_video', path: '/e.mp4' },
    { role: 'target_video', path: '/a.mp4', fileName: 'A.mp4' },
    { role: 'reference_video', path: '/r.mp4' },
    { role: 'target_video', path: '/b.mp4' },
  ],
})

test('a plan brings its example and its videos, in their order', () => {
  expect(chipsForItem(PLAN).map(({ slot, fileName, saved }) => [slot, fileName, saved.index])).toEqual([
    ['reference', 'r.mp4', undefined],
    ['target', 'A.mp4', 1],
    ['target', 'b.mp4', 2],
  ])
  expect(savedReferenceFor(PLAN)).toMatchObject({ sourcePath: '/r.mp4', saved: { kind: 'editing_plan' } })
})

test('a style needs no video, an analysis without one brings nothing', () => {
  const style = item({ kind: 'editing_style' })
  // With no file to name it, the chip carries the item's own name.
  expect(chipsForItem(style)).toMatchObject([{ slot: 'reference', path: null, fileName: 'Hafen' }])
  expect(savedReferenceFor(style)).toBeNull()
  expect(chipsForItem(item({ kind: 'target_analysis' }))).toEqual([])
})

test('what was said in a film is no part of its style', () => {
  const data = { pace: 2, cuts: [{ at: 1, text: 'Hallo' }], transcript: ['x'] }
  // `text` is dropped inside the nested cut too, while its time stays.
  expect(styleDataWithoutWords(data)).toEqual({ pace: 2, cuts: [{ at: 1 }] })
})

// Removes the stubbed globals, so that no test sees the desktop bridge of another.
afterEach(() => vi.unstubAllGlobals())

test('a plan is carried out again only on its own videos, each at its place', () => {
  const [reference, first, second] = chipsForItem(PLAN)
  expect(savedSpecFor(reference, [first!, second!])?.replayPlanId).toBe('x')
  // Swapped, the first place holds the video with index 2, so the plan does not fit.
  expect(savedSpecFor(reference, [second!, first!])?.replayPlanId).toBeNull()
  // The mark says 1 of 2, but only one video is there.
  expect(savedSpecFor(reference, [first!])?.replayPlanId).toBeNull()
  // Without any mark the whole spec is null, not just its plan id.
  expect(savedSpecFor({ path: '/a.mp4' }, [{ path: '/b.mp4' }])).toBeNull()
})

test('a plan that followed a style is carried out again by its videos alone', () => {
  const files = PLAN.files.filter(({ role }) => role !== 'reference_video')
  const videos = chipsForItem({ ...PLAN, files })
  // With no reference slot, the id is taken from the first video, which counts only because the
  // marks carry `hasNoExample`.
  expect(savedSpecFor(null, videos)?.replayPlanId).toBe('x')
  // A new example means another film, even though all the plan's videos are in place.
  expect(savedSpecFor({ path: '/new.mp4' }, videos)?.replayPlanId).toBeNull()
  expect(savedSpecFor(null, videos.slice(1))?.replayPlanId).toBeNull()
  // Its example was taken away.
  expect(savedSpecFor(null, chipsForItem(PLAN).slice(1))?.replayPlanId).toBeNull()
})

test('videos go out under names that a plan can tell apart', () => {
  // Numbers go before the extension, brackets become round, and an empty name gets a default.
  expect(uniqueUploadNames(['/a/x.mp4', { name: 'x.mp4' }, 'a[1].mov', 'x', 'x', ''])).toEqual([
    'x.mp4',
    'x #2.mp4',
    'a(1).mov',
    'x',
    'x #2',
    'target.mp4',
  ])
  // Saved videos keep the names that they had in their run.
  const again = uniqueUploadNames(['x.mp4', 'x #2.mp4', 'x.mp4'])
  // `x #2.mp4` is taken already, so the third file moves on to 3.
  expect(again).toEqual(['x.mp4', 'x #2.mp4', 'x #3.mp4'])
})

const RUN = { targetPaths: ['/a.mp4', '/b.mp4'], uploadNames: ['a.mp4', 'b.mp4'], prompt: 'Kürzer' }
const REQUEST = { request_id: 'run-12345' }

test.each([
  ['target_analyzed', {}, { part: 'target', videoPath: '/a.mp4' }],
  ['target_analyzed', { index: 2 }, { part: 'target-2', videoPath: '/b.mp4', fileName: 'b.mp4' }],
  ['reference_analyzed', { source: 'style' }, null],
  ['video_ready', {}, null],
])('what can be saved of the step %s %o', (event, data, expected) => {
  // Without an index the first video is meant; index 2 picks the second path and name.
  const ref = saveRefFor(event, { ...REQUEST, ...data }, RUN)
  if (expected) expect(ref).toMatchObject(expected)
  else expect(ref).toBeNull()
})

test('a plan is saved after the gateway has forgotten its run, without the video that is gone', async () => {
  // Only the plan is kept. The example and the analyses are therefore asked of the gateway, fail
  // there and are left out.
  const kept = { plan: { editing_plan: { plan: 'Zwei Schnitte' }, saved_from: { targets: [{}, {}] } } }
  const save = vi.fn(async (item) => ({ success: true, item }))
  vi.stubGlobal('desktopApi', {
    library: {
      save,
      // A null text makes `readRunPart` turn to `fetchPart`.
      pendingRead: async (_: string, part: 'plan') => ({
        success: true,
        text: kept[part] ? JSON.stringify(kept[part]) : null,
      }),
    },
    fs: { stat: async (path: string) => ({ success: path === '/a.mp4' }) },
    ffmpeg: { getMetadata: async () => ({ success: false }) },
  })
  // `saveItem` raises an event after saving; the stub takes that call.
  vi.stubGlobal('dispatchEvent', () => true)
  const gone = async () => {
    throw new Error('Gateway 404')
  }
  const ref = saveRefFor('editing_plan', REQUEST, RUN)!
  await saveFromRun(ref, { fetchPart: gone, fetchVideo: gone })
  // `/b.mp4` fails `stat` and cannot be fetched, so only the first video is in the draft. The
  // missing thumbnail does not stop the save either.
  expect(save).toHaveBeenCalledWith(
    expect.objectContaining({
      name: 'Schnittplan: Kürzer',
      summary: 'Zwei Schnitte',
      files: [{ role: 'target_video', path: '/a.mp4', uploadName: 'a.mp4' }],
    }),
  )
  // The run id is checked before anything is read, so this message comes instead of the gateway's
  // error.
  await expect(
    saveFromRun({ ...ref, requestId: null }, { fetchPart: gone, fetchVideo: gone }),
  ).rejects.toThrow('Diese Karte gehört zu keinem fertigen Lauf.')
})

test('a video that is gone here comes from the gateway, and no copy of it stays behind', async () => {
  // Stands for the temp folder: `writeFile` adds a path and `deleteTemp` takes it away.
  const files = new Set<string>()
  const saved: (readonly { path: string }[])[] = []
  vi.stubGlobal('desktopApi', {
    library: {
      save: async (item: { files: { path: string }[] }) => {
        // Keeps only paths that exist at this moment, which proves that the copy is still there
        // while the library saves.
        saved.push(item.files.filter(({ path }) => files.has(path)))
        return { success: true, item }
      },
      pendingRead: async () => ({ success: false }),
    },
    fs: {
      // Makes `/a.mp4` count as gone, so its video must be fetched.
      stat: async () => ({ success: false }),
      writeFile: async (path: string) => ({ success: Boolean(files.add(path)) }),
      deleteTemp: async (path: string) => files.delete(path),
    },
    system: { getPath: async () => '/tmp' },
    ffmpeg: { getMetadata: async () => ({ success: false }) },
  })
  vi.stubGlobal('dispatchEvent', () => true)
  const store = { fetchPart: async () => ({}), fetchVideo: async () => new Blob(['film']) }
  await saveFromRun(saveRefFor('target_analyzed', REQUEST, RUN)!, store)
  // The upload name is the one from the run, not that of the copy.
  expect(saved).toMatchObject([[{ role: 'video', uploadName: 'a.mp4' }]])
  expect([...files]).toEqual([])
})
