/*
 * Plays through what becomes of a saved project on its way to the cloud: it arrives, stays behind,
 * or meets another computer, a deletion or another account. The cloud is a fake made of two shared
 * variables, `there` for the stored state and `inStore` for the keys of the media, and tests
 * change them to act as other computers. Each test calls start(), which loads the modules afresh
 * over a stubbed localStorage, then saves and mostly reads the outcome from copy(). One-time
 * answers of the mocks slip an event into the middle of a send.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { SavedProject } from '@/ui/editor/features'
import { CLOUD_AWAY } from './inWords'

const syncProject = vi.fn()
const uploadAsset = vi.fn()
let there: { revision: number; updatedAt: number } | null = null
const stateOf = async () => ({ success: true, data: there })
let user = 'u'
/**
 * Reads `user` at the time of the call: a key under projects/u/ stops being an own file as soon as
 * `user` is 'v'.
 */
const isOwnFile = (key: string) => key.startsWith(`projects/${user}/`)
const inStore = new Set<string>()
const listMedia = async () => ({ success: true, data: inStore })
const removeMedia = async (keys: string[]) => {
  for (const key of keys) inStore.delete(key)
  return { success: true }
}
// Vitest hoists this call above the imports, while the factory reads constants of this file. It
// works because the factory runs only when start() imports the modules; a static import of ./sync
// at the top would reach those constants before they are set.
vi.mock('./cloudApi', () => ({
  cloudApi: { syncProject, uploadAsset, stateOf, listMedia, removeMedia },
  isOwnFile,
}))
vi.mock('@/ui/shell/toast', () => ({ globalToast: {} }))
// No sign-in is ever reported through this mock, so the tests change the account with
// setCloudUser.
vi.mock('@/ui/shell/account', () => ({ authService: { onAuthChange() {} } }))

const AWAY = { success: false, error: 'Die Cloud ist nicht erreichbar.' }
const GONE = { success: false, error: CLOUD_AWAY }
/**
 * The size agrees with the three bytes of 'abc' that the stubbed fetch gives for the file.
 */
const FILM = { uuid: 'm1', local_path: 'Film.mp4', filename: 'Film.mp4', checksum: 'a', size: 3 }
const saved = { projectPath: '/p', projectId: 'p1', projectName: 'Reel', timeline: {} } as SavedProject

beforeEach(() => {
  const kept = new Map<string, string>()
  const storage = {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, value: string) => kept.set(key, value),
    removeItem: (key: string) => kept.delete(key),
  }
  const shown = { enumerable: true, configurable: true }
  // Lets Object.keys(localStorage) list the stored keys, as a browser does. The descriptor is
  // needed as well: Object.keys leaves out keys without an enumerable one, and a proxy may report
  // a property its target lacks only as configurable.
  const stub = new Proxy(storage, { ownKeys: () => [...kept.keys()], getOwnPropertyDescriptor: () => shown })
  vi.stubGlobal('localStorage', stub)
  vi.stubGlobal('fetch', async () => new Response('abc'))
  vi.stubGlobal('desktopApi', { assetAPI: { list: async () => ({ success: true, assets: { m1: FILM } }) } })
  there = null
  // By default a send succeeds and the cloud takes over the revision it was given.
  syncProject.mockImplementation(async ({ revision }: { revision: number }) => {
    there = { revision, updatedAt: 5 }
    return { success: true, data: { revision } }
  })
  inStore.clear()
  uploadAsset.mockImplementation(async (assetKey: string) => {
    const remoteKey = `projects/${user}/p1/media/${assetKey}.mp4`
    inStore.add(remoteKey)
    return { success: true, data: { remoteKey } }
  })
})
afterEach(() => vi.unstubAllGlobals())

/** As after a new start: only the page's storage is left. */
async function start() {
  // Both modules are imported after the same reset, so copy() reads the very state that sync()
  // writes. What a test imports later, without another start(), belongs to these instances, too.
  vi.resetModules()
  const [{ syncSavedProject }, { cloudCopyOf }] = await Promise.all([
    import('./sync'),
    import('@/ui/projects'),
  ])
  return { sync: () => syncSavedProject(saved), copy: () => cloudCopyOf('p1') }
}

test('a project that did not reach the cloud is known as behind, also after a new start, until it does', async () => {
  const first = await start()
  expect(first.copy()).toBeNull()
  syncProject.mockResolvedValueOnce(AWAY)
  const done = first.sync()
  // Checked before the send is awaited: the state has to change at once, within the call.
  expect(first.copy()).toEqual({ kind: 'sending' })
  await done
  expect(first.copy()).toEqual({ kind: 'behind', reason: AWAY.error })

  const second = await start()
  expect(second.copy()).toEqual({ kind: 'behind', reason: AWAY.error })
  await second.sync()
  expect(second.copy()).toMatchObject({ kind: 'current' })
  // Only being behind outlasts a new start; a project that has arrived is simply unknown again.
  expect((await start()).copy()).toBeNull()
})

test('a project that was saved without a connection comes to the cloud by itself when that is back', async () => {
  const { sync, copy } = await start()
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  // Two failures are queued, one more than the single sync() below uses up at its end. Nobody
  // saves again, so the success within the 65 simulated seconds has to come from repeated attempts
  // that run into the default answer.
  syncProject.mockResolvedValueOnce(GONE).mockResolvedValueOnce(GONE)
  await sync()
  expect(copy()).toEqual({ kind: 'behind', reason: GONE.error })
  await vi.advanceTimersByTimeAsync(65_000)
  expect(copy()).toMatchObject({ kind: 'current' })
})

test('what waited for its turn when another account signed in is known as missing, not as on its way', async () => {
  const { sync, copy } = await start()
  const { syncSavedProject } = await import('./sync')
  const { setCloudUser } = await import('@/ui/projects')
  // p0 goes first and occupies the queue, so the save of p1 is still waiting when the account
  // changes.
  const done = syncSavedProject({ ...saved, projectId: 'p0' })
  void sync()
  setCloudUser('v')
  await done
  expect(copy()).toMatchObject({ kind: 'behind' })
})

test('what a run has made of a closed project comes to the cloud', async () => {
  const timeline = { tracks: [], fps: 25 }
  // One backslash, as Windows writes paths, against '/p' in lastWritten below. The entry is found
  // only because sendWritten compares both with forward slashes.
  const projects = [{ id: 'p1', name: 'Reel', path: '\\p' }]
  vi.stubGlobal('desktopApi', {
    ...globalThis.desktopApi,
    projectAPI: { listAll: async () => ({ success: true, projects }) },
    timelineAPI: { load: async () => ({ success: true, timeline }) },
  })
  const { copy } = await start()
  const { connectCloud } = await import('./projectList')
  const { lastWritten } = await import('@/making/world/projects')
  // Has to come before the value is set, because this is what subscribes to lastWritten. Nothing
  // hands back a promise for that send, hence the polling.
  connectCloud()
  lastWritten.set({ projectPath: '/p', state: {} as never })
  await expect.poll(copy).toMatchObject({ kind: 'current' })
  expect(syncProject.mock.lastCall).toMatchObject([{ projectId: 'p1', timelineJson: timeline }])
})

test('a medium that the cloud refused is named', async () => {
  const { sync, copy } = await start()
  uploadAsset.mockResolvedValueOnce({ success: false, error: 'In der Cloud ist kein Platz mehr.' })
  await sync()
  expect(copy()).toEqual({
    kind: 'behind',
    reason: '„Film.mp4“ fehlt dort: In der Cloud ist kein Platz mehr.',
  })
  await sync()
  expect(copy()).toMatchObject({ kind: 'current' })
})

test('each person who uses this computer has a cloud of their own', async () => {
  const { sync, copy } = await start()
  const { setCloudUser } = await import('@/ui/projects')
  // The mocks are shared by the whole file and keep counting across tests; this drops the earlier
  // calls but keeps the implementation.
  uploadAsset.mockClear()
  await sync()
  await sync()
  expect(uploadAsset).toHaveBeenCalledTimes(1)
  const first = there
  // The fake's key prefix and the account the application knows have to change together, or own
  // files would look like foreign ones.
  const signIn = (id: string) => {
    user = id
    setCloudUser(id)
  }
  signIn('v')
  there = null
  await sync()
  // The second save of the first account needed no upload, but the new account's cloud has nothing
  // yet, so the same film goes up once more.
  expect(uploadAsset).toHaveBeenCalledTimes(2)
  signIn('')
  there = first
  await sync()
  expect(copy()).toMatchObject({ kind: 'current' })

  // What one of them sends doesn't go on into the cloud of the next one.
  signIn('w')
  there = null
  // The account changes during the upload. Nothing may be written afterwards, so `there` stays
  // null and the project is behind.
  uploadAsset.mockImplementationOnce(async () => {
    signIn('x')
    there = null
    return { success: true, data: { remoteKey: 'projects/w/p1/media/m1.mp4' } }
  })
  await sync()
  expect([there, copy()]).toMatchObject([null, { kind: 'behind' }])
  // beforeEach does not reset this variable, and later tests expect keys under projects/u/.
  user = 'u'
})

test('what another computer saves while a film is on its way there stays', async () => {
  const { sync, copy } = await start()
  const newer = { revision: 1, updatedAt: 9 }
  // The other computer's state appears only during the upload, so a look at the cloud before it
  // would find nothing. The send has to notice it afterwards and leave it in place.
  uploadAsset.mockImplementationOnce(async () => {
    there = newer
    return { success: true, data: { remoteKey: `projects/${user}/p1/media/m1.mp4` } }
  })
  await sync()
  expect([there, copy()]).toEqual([newer, { kind: 'newer', at: 9 }])
})

test('a project that is moved while its films are on their way arrives whole', async () => {
  const { sync, copy } = await start()
  const { projectFolders } = await import('@/ui/projects')
  const assets = { m1: FILM, m2: { ...FILM, uuid: 'm2', local_path: 'Meer.mp4' } }
  let place = '/p'
  vi.stubGlobal('fetch', async (address: string) => {
    // Serves files only from where the project is now: the address holds '///p/' before the move
    // and '///Serie/p/' after it.
    const isThere = decodeURIComponent(address).includes(`//${place}/`)
    return new Response('abc', { status: isThere ? 200 : 404 })
  })
  const moveToFolder = async () => ({ success: true, projectPath: (place = '/Serie/p') })
  vi.stubGlobal('desktopApi', {
    assetAPI: { list: async () => ({ success: true, assets }) },
    projectAPI: { moveToFolder, folders: { list: async () => ({ success: true, folders: [] }) } },
  })
  // The first upload moves the project, while `saved` goes on naming '/p'. The other film can be
  // read only if the send follows the move; otherwise it gets a 404 and the store ends with one
  // key instead of two.
  uploadAsset.mockImplementationOnce(async () => {
    await projectFolders.moveProject('/p', '/Serie')
    inStore.add('projects/u/p1/media/m1.mp4')
    return { success: true, data: { remoteKey: 'projects/u/p1/media/m1.mp4' } }
  })
  await sync()
  expect([copy()?.kind, inStore.size]).toEqual(['current', 2])
})

test('what did not arrive because of a deletion is known as missing once that is taken back', async () => {
  const { sync, copy } = await start()
  const { deleteProjects } = await import('@/ui/projects')
  let deletion: ReturnType<typeof deleteProjects> | undefined
  // The deletion begins during the upload and is still open to undo when the send ends, so the
  // undo has to bring the project back as behind.
  uploadAsset.mockImplementationOnce(async () => {
    deletion = deleteProjects([{ id: 'p1', name: 'Reel', path: '/p' }])
    return { success: true, data: { remoteKey: `projects/${user}/p1/media/m1.mp4` } }
  })
  await sync()
  deletion!.undo()
  expect(copy()).toMatchObject({ kind: 'behind' })
})

test('what was deleted while the cloud was away is no other computer when it comes back', async () => {
  const { sync, copy } = await start()
  await sync()
  const { deleteProjects, unentomb } = await import('@/ui/projects')
  const project = { id: 'p1', name: 'Reel', path: '/p' }
  // The fake cloud offers no deletion, so `there` keeps the revision of the first save. The next
  // save has to recognise it as its own.
  await deleteProjects([project]).finish()
  unentomb(project)
  await sync()
  expect(copy()).toMatchObject({ kind: 'current' })
})

test('an old state from the trash does not take the place of what another computer has saved since', async () => {
  const { sync, copy } = await start()
  await sync()
  const { deleteProjects, unentomb } = await import('@/ui/projects')
  const { isNewerThere } = await import('./revisions')
  const project = { id: 'p1', name: 'Reel', path: '/p' }
  await deleteProjects([project]).finish()
  unentomb(project)
  there = { revision: there!.revision + 1, updatedAt: Date.now() }
  // Both times are practically now, so the ten-minute comparison alone would give false. The true
  // comes from the revisions, which are still known after the deletion.
  expect(isNewerThere({ projectId: 'p1', ...there }, new Date().toISOString())).toBe(true)
  await sync()
  expect(copy()).toMatchObject({ kind: 'newer' })
})

test('a list of the cloud that was on its way during a save names no other computer', async () => {
  const { sync } = await start()
  await sync()
  // Taken before the second save, as a slow answer would be. Without a lastSaved the comparison of
  // times is false in any case, so both results below rest on the remembered revisions: the
  // earlier own one still counts, the one above the latest does not.
  const listed = { projectId: 'p1', ...there! }
  await sync()
  const { isNewerThere } = await import('./revisions')
  expect(isNewerThere(listed)).toBe(false)
  expect(isNewerThere({ ...listed, revision: there!.revision + 1 })).toBe(true)
})

test.each([1, -1])(
  'what a computer whose clock is %i s ahead has saved since is not replaced without a word',
  async (seconds) => {
    const { sync, copy } = await start()
    await sync()
    await sync()
    expect(copy()).toMatchObject({ kind: 'current' })
    syncProject.mockClear()
    // Moves the revision 1000 up or down, say from 5000 to 6000 or 4000. Both have to count as
    // foreign: what matters is whether this computer knows the revision, not which is higher.
    there = { revision: there!.revision + seconds * 1000, updatedAt: 9 }
    await sync()
    expect([copy(), syncProject.mock.calls.length]).toEqual([{ kind: 'newer', at: 9 }, 0])
    const saving = sync()
    expect(copy(), 'whoever goes on working is not asked anew').toMatchObject({ kind: 'newer' })
    await saving
    // The user has taken it, or wants both.
    const { rememberRevision } = await import('@/ui/projects')
    // Makes the foreign revision a known one, after which the next save may replace it.
    rememberRevision('p1', there.revision)
    await sync()
    expect(copy()).toMatchObject({ kind: 'current' })
  },
)

// 'answer' means the cloud stored the state but its reply was lost, 'request' that nothing
// arrived; the sender sees the same failure for both. In the last row the cloud ends up with the
// revision of the third attempt, which has to be recognised after a new start although no attempt
// was confirmed. The extra brackets keep each list together as one argument.
test.each([[['answer']], [['answer', 'request']], [['request', 'answer', 'answer', 'request']]])(
  'saves whose lines break at the %j are no other computer, also after a new start',
  async (lost) => {
    const { sync, copy } = await start()
    await sync()
    for (const part of lost) {
      syncProject.mockImplementationOnce(async ({ revision }) => {
        if (part === 'answer') there = { revision, updatedAt: 5 }
        return AWAY
      })
      await sync()
      expect(copy()).toMatchObject({ kind: 'behind' })
    }
    const second = await start()
    await second.sync()
    expect(second.copy()).toMatchObject({ kind: 'current' })
  },
)

test('what another computer has deleted in the cloud comes there again, with all media', async () => {
  const { sync, copy } = await start()
  await sync()
  // State and media vanish together, so what this computer remembers of its earlier upload no
  // longer holds and the film has to go up again.
  there = null
  inStore.clear()
  await sync()
  expect(copy()).toMatchObject({ kind: 'current' })
  expect([...inStore]).toEqual(['projects/u/p1/media/m1.mp4'])
  expect(syncProject.mock.lastCall![0].assets).toMatchObject([{ remoteKey: 'projects/u/p1/media/m1.mp4' }])
})

test.each([
  ['deletes the project', () => inStore.clear(), { isMixed: false }],
  ['saves the project, too', () => {}, { isMixed: true }],
])('what is saved while another computer %s is in the cloud as a whole', async (_, meanwhile, answer) => {
  const { sync, copy } = await start()
  await sync()
  syncProject.mockClear()
  // The other computer acts while the state is being sent, after the film went up with the first
  // save. Either the film is then missing from the store or the answer says isMixed; both have to
  // lead to a second send, hence the two calls.
  syncProject.mockImplementationOnce(async ({ revision }) => {
    meanwhile()
    there = { revision, updatedAt: 5 }
    return { success: true, data: { revision, ...answer } }
  })
  await sync()
  expect([copy()?.kind, [...inStore]]).toEqual(['current', ['projects/u/p1/media/m1.mp4']])
  expect(syncProject).toHaveBeenCalledTimes(2)
})

test('a film that was taken out of the project makes room for the next one', async () => {
  const { sync, copy } = await start()
  await sync()
  const other = { ...FILM, uuid: 'm2', filename: 'Meer.mp4' }
  // The removed film stays in the list and is only marked, while its file still lies in the store
  // from the first save.
  const assets = { m1: { ...FILM, removed: true }, m2: other }
  // The store holds one film.
  const checkFirebase = async ({ storedBytes = 0 }) => ({
    ok: storedBytes === 0 || inStore.size === 0,
    message: 'voll',
  })
  // A check that asks for room passes only while the store is empty, so m2 gets in once the file
  // of m1 is gone. Uploading before clearing up would be answered with 'voll'.
  vi.stubGlobal('desktopApi', {
    assetAPI: { list: async () => ({ success: true, assets }) },
    usage: { checkFirebase, recordFirebase: async () => {} },
  })
  await sync()
  expect(copy()).toMatchObject({ kind: 'current' })
  expect([...inStore]).toEqual(['projects/u/p1/media/m2.mp4'])
})
