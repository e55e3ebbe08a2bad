/*
 * Opens cloud projects on a computer whose host and cloud are both mocked, and partly syncs them
 * back. Most checks read what reached the host: the name and type of the created folder, the saved
 * timeline, and whether the project was settled or deleted again. What is remembered of uploaded
 * and missing media lives in a fresh local storage for each test, so a test that needs it opens
 * the project first. The modules under test are imported late, because the mock factories read
 * constants of this file.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { toLocalMediaUrl } from '@/common/media'
import { PROJECT_VERSION } from '@/common/project'
import type { SavedProject } from '@/ui/editor/features'

const getProject = vi.fn()
const cloudFileUrl = vi.fn()
const syncProject = vi.fn(async (_: unknown) => ({ success: true, data: { revision: 8 } }))
const stateOf = async () => ({ success: true, data: { revision: 7, updatedAt: 7 } })
const listMedia = async () => ({ success: true, data: new Set() })
vi.mock('./cloudApi', () => ({
  cloudApi: { getProject, syncProject, stateOf, listMedia },
  cloudFileUrl,
  isOwnFile: () => true,
}))
vi.mock('@/ui/shell/toast', () => ({ globalToast: {} }))

/**
 * With an empty hash, a local copy is compared by size alone. An empty remoteKey stands for a
 * medium that was not uploaded.
 */
const asset = (assetId: string, remoteKey: string) => ({
  assetId,
  remoteKey,
  originalName: `${assetId}.mp4`,
  contentHash: '',
  sizeBytes: 1,
  mimeType: 'video/mp4',
})
/**
 * One object plays all four parts of the host's interface, as their method names don't collide;
 * save is the timeline's.
 */
const host = {
  listAll: async () => ({ success: true, projects: [] }),
  create: vi.fn(async (..._: unknown[]) => ({ success: true, projectPath: '/p', projectId: 'p1' })),
  delete: vi.fn(async () => ({ success: true })),
  settle: vi.fn(async () => ({ success: true, projectPath: '/p' })),
  setName: vi.fn(async (..._: unknown[]) => ({ success: true })),
  save: vi.fn(async (..._: unknown[]) => ({ success: true })),
  urlToFile: vi.fn(
    async (..._: unknown[]): Promise<object> => ({
      success: true,
      path: '/p/assets/media/a.mp4',
      size: 1,
    }),
  ),
  list: vi.fn(async () => ({ success: true, assets: {} as object })),
  update: vi.fn(async () => ({ success: true })),
  // Whatever is imported gets the id "here" and the checksum "c", which later expectations rely
  // on.
  import: async () => ({ success: true, uuid: 'here', metadata: { checksum: 'c', size: 1 } }),
}

beforeEach(() => {
  const kept = new Map<string, string>()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, value: string) => kept.set(key, value),
    removeItem: (key: string) => kept.delete(key),
  })
  vi.stubGlobal('desktopApi', {
    projectAPI: host,
    timelineAPI: host,
    assetAPI: host,
    download: host,
  })
  // The other mocks keep their calls from test to test, so tests look at the last call or clear a
  // mock themselves.
  host.delete.mockClear()
})

/**
 * Every asset also becomes a medium of the timeline, unless rest brings a media list of its own.
 */
const open = async (assets: ReturnType<typeof asset>[], rest = {}, projectName = 'Reel') => {
  const media = assets.map(({ assetId: id }) => ({ id }))
  const manifest = {
    projectId: 'p1',
    revision: 7,
    projectName,
    assets,
    timelineJson: { media, ...rest },
  }
  getProject.mockResolvedValueOnce({ success: true, data: { manifest } })
  const { openCloudProject } = await import('./open')
  return { answer: await openCloudProject('p1'), timeline: manifest.timelineJson }
}

test('a project whose media the cloud has but can not give now is not opened by halves', async () => {
  // This error differs from the one for a lost file, so it throws instead of counting the film as
  // missing, and the folder already begun is removed.
  cloudFileUrl.mockResolvedValueOnce({ success: false, error: 'Die Cloud ist nicht erreichbar.' })
  const { answer } = await open([asset('a', 'projects/u/p1/media/a.mp4')])
  expect(answer).toEqual({ success: false, error: 'Die Cloud ist nicht erreichbar.' })
  expect(host.delete).toHaveBeenCalledTimes(1)
  expect(host.settle).not.toHaveBeenCalled()
})

// A 404 counts as lasting: the project opens and names the film as missing. The pattern leaves out
// 429, so that answer fails the whole opening, which can be tried again.
test.each([
  ['HTTP 404', { success: true, missing: ['a.mp4'] }],
  ['HTTP 429', { success: false }],
])('of a film that the cloud refuses with %s, another try may bring more', async (error, wanted) => {
  cloudFileUrl.mockResolvedValueOnce({ success: true, data: 'https://cloud/a' })
  host.urlToFile.mockResolvedValueOnce({ success: false, error: `Download failed: ${error}` })
  const film = { ...asset('a', 'projects/u/p1/media/a.mp4'), sizeBytes: 5e9 }
  expect((await open([film])).answer).toMatchObject(wanted)
  expect(host.urlToFile.mock.lastCall![3], 'films of a camera are larger than what others offer').toBe(5e9)
})

test('a project that is deleted while it is on its way does not arrive', async () => {
  const { deleteProjects } = await import('@/ui/projects')
  let deletion: ReturnType<typeof deleteProjects> | undefined
  // The deletion begins while the timeline is being written, after the media were fetched. Opening
  // has to notice it before it settles the folder.
  host.save.mockImplementationOnce(async () => {
    deletion = deleteProjects([{ id: 'p1', name: 'Reel', path: null }])
    return { success: true }
  })
  host.settle.mockClear()
  expect((await open([])).answer).toMatchObject({ success: false })
  expect([host.delete.mock.calls.length, host.settle.mock.calls.length]).toEqual([1, 0])
  // Without this the project would still count as deleted, and opening it again would fail as
  // well.
  deletion!.undo()
  expect((await open([])).answer).toMatchObject({ success: true })
})

test("media that are not in the cloud yet stay named in the project's copy there", async () => {
  const { answer, timeline } = await open([asset('a', ''), asset('b', '')])
  // An empty remoteKey is reported as missing without any request. Both are remembered for the
  // project, and the sync below names those that its timeline still uses: b, not a.
  expect(answer).toMatchObject({ success: true, missing: ['a.mp4', 'b.mp4'] })
  const { syncSavedProject } = await import('./sync')
  // One of them has been taken out of the project since.
  const project = { projectPath: '/p', projectId: 'p1', timeline: { media: timeline.media.slice(1) } }
  await syncSavedProject(project as unknown as SavedProject)
  expect(syncProject.mock.lastCall![0]).toMatchObject({ assets: [{ assetId: 'b' }] })
})

test.each([
  [{}, 'video'],
  [{ editorExtensions: { graphicDocument: {} } }, 'graphic'],
])('a project with %o comes as a %s project', async (rest, projectType) => {
  await open([], rest)
  expect(host.create.mock.lastCall![1]).toMatchObject({ projectType })
})

// The folder takes a cleaned name, while the full one is set separately after that.
test('a project keeps the signs in its name that no folder can have', async () => {
  await open([], {}, 'Müller / Söhne')
  expect(host.create.mock.lastCall![0]).toBe('Müller - Söhne')
  expect(host.setName.mock.lastCall).toEqual(['/p', 'Müller / Söhne'])
})

test('a project from a computer with another version of the program comes as this one knows it, or not at all', async () => {
  // Migration turns a rotation of 30 on a flipped clip into -30. A version newer than this program
  // is refused before anything is settled.
  const clip = { id: 'c', props: { flipH: true, rotation: 30 } }
  const saved = { version: '1.1.0', tracks: [{ clips: [clip] }] }
  await open([], saved)
  expect(host.save.mock.lastCall![1]).toMatchObject({
    version: PROJECT_VERSION,
    tracks: [{ clips: [{ props: { rotation: -30 } }] }],
  })
  host.settle.mockClear()
  const { answer } = await open([], { ...saved, version: '99.0.0' })
  expect(answer).toMatchObject({ success: false, error: expect.stringContaining('Aktualisiere Zerquill') })
  expect(host.settle).not.toHaveBeenCalled()
})

test('what the project notes about a medium follows it to its id on this computer', async () => {
  cloudFileUrl.mockResolvedValueOnce({ success: true, data: 'https://cloud/a' })
  // The id is a field's name here, not a value, so replacing values alone would leave the marks on
  // an id unknown to this computer.
  const sourceMarks = { a: { in: 1, out: 2 } }
  await open([asset('a', 'projects/u/p1/media/a.mp4')], { editorExtensions: { sourceMarks } })
  expect(host.save.mock.lastCall![1]).toMatchObject({
    media: [{ id: 'here' }],
    editorExtensions: { sourceMarks: { here: { in: 1, out: 2 } } },
  })
})

test('a cleaned voice that is no medium of the timeline yet is heard on this computer, too', async () => {
  cloudFileUrl.mockResolvedValueOnce({ success: true, data: 'https://cloud/a' })
  // The clip holds a path of the other computer, and no medium carries that id. The file name
  // v.mp4 is the one link: it leads to the asset's originalName and from there to the downloaded
  // path.
  const clip = {
    id: 'c',
    props: { enhancedAudioSrc: toLocalMediaUrl('/home/ada/Reel/assets/media/audio/v.mp4') },
  }
  await open([asset('v', 'projects/u/p1/media/v.mp4')], { media: [], tracks: [{ clips: [clip] }] })
  expect(host.save.mock.lastCall![1]).toMatchObject({
    tracks: [{ clips: [{ props: { enhancedAudioSrc: toLocalMediaUrl('/p/assets/media/a.mp4') } }] }],
  })
})

// The first opening remembers "a" as missing, and then this computer lists it itself. Both sources
// name the same medium, yet one entry may go out.
test('what another computer could not get is sent once, by the one that has it', async () => {
  await open([asset('a', '')])
  const a = { uuid: 'a', local_path: 'a.mp4', filename: 'a.mp4', size: 1 }
  host.list.mockResolvedValueOnce({ success: true, assets: { a } })
  const { syncSavedProject } = await import('./sync')
  const project = { projectPath: '/p', projectId: 'p1', timeline: { media: [{ id: 'a' }] } }
  syncProject.mockClear()
  await syncSavedProject(project as unknown as SavedProject)
  expect((syncProject.mock.calls[0]![0] as { assets: object[] }).assets).toHaveLength(1)
})

// The first opening records the film with hash "c" and size 1. An empty hash falls back to the
// size, 1 against 1, so the copy stays in use though its card was removed. The other hash differs
// from "c", so the film is loaded again and the former copy marked as removed.
test.each([
  ['a film whose card was removed here is not loaded once more', '', 0],
  ['a film that plays another file on the other computer plays it here, too', 'interpreted', 1],
])('%s', async (_, contentHash, loads) => {
  cloudFileUrl.mockResolvedValue({ success: true, data: 'https://cloud/a' })
  const film = asset('a', 'projects/u/p1/media/a.mp4')
  await open([film])
  // The checksum has to equal the recorded one, or the file would not count as the copy that came
  // from the cloud.
  const here = { local_path: 'assets/media/a.mp4', checksum: 'c', removed: true }
  host.list.mockResolvedValueOnce({ success: true, assets: { here } })
  host.urlToFile.mockClear()
  expect((await open([{ ...film, contentHash }])).answer).toMatchObject({ success: true, missing: [] })
  expect(host.urlToFile).toHaveBeenCalledTimes(loads)
  expect(host.update, 'versions of this computer may still play the former one').toHaveBeenCalledTimes(loads)
})
