/*
 * Plays the project list against a small cloud held in memory, with sign-in, toasts, localStorage
 * and the desktop API replaced. The tests follow a project through loading, signing out, deletion,
 * undo and saves from another computer. The modules under test are imported inside each test,
 * after the constants that the mocks hand out have their values.
 */
import { expect, test, vi } from 'vitest'
import type { HomeProjectEntry } from './entries'

/**
 * Stands for what the cloud holds; the fake deletion and the tests replace it as they go.
 */
let projects = [{ projectId: 'a', projectName: 'Reel', revision: 7, updatedAt: 1, thumbnailUrl: null }]
const listProjects = async () => ({ success: true, data: { projects, totalCount: 1 } })
/**
 * Like the cloud, it asks the caller whether the revision it holds now is the deleted one. If not,
 * nothing is removed and livesOn is true.
 */
const deleteProject = vi.fn(async (id: string, isDeleted: (revision: number) => boolean) => {
  const left = projects.filter(({ projectId, revision }) => projectId !== id || !isDeleted(revision))
  const livesOn = left.length === projects.length
  projects = left
  return { success: true, data: { livesOn } }
})
vi.mock('@/ui/cloud/cloudApi', () => ({ cloudApi: { listProjects, deleteProject } }))
type Listener = (user: { id: string } | null) => void
let signIn: Listener = () => {}
const onAuthChange = (listener: Listener) => {
  // Keeps the listener, so that a test can sign a user in or out by calling signIn.
  signIn = listener
}
vi.mock('@/ui/shell/account', () => ({ authService: { onAuthChange } }))
const info = vi.fn()
vi.mock('@/ui/shell/toast', () => ({ globalToast: { info } }))

test('the list follows the cloud: what has gone there is only on this computer', async () => {
  const { mergeCloudProjects } = await import('@/ui/cloud')
  const entry = { id: 'a', name: 'Reel', cloudSynced: true, cloudUpdatedAt: 1 } as HomeProjectEntry
  const other = { id: 'b', cloudOnly: true } as HomeProjectEntry
  // With an empty cloud, the entry that was cloudOnly vanishes, while the other stays and loses
  // its cloudSynced.
  expect(mergeCloudProjects([other, entry], [])).toMatchObject([{ id: 'a', cloudSynced: false }])
  expect(mergeCloudProjects([entry], [other]).map(({ id }) => id)).toEqual(['b', 'a'])
})

test('projects of the cloud go with their user, and stay there as long as a deletion can be taken back', async () => {
  const kept: Record<string, string> = {}
  vi.stubGlobal('localStorage', {
    // Missing keys must give null as in a browser: the revision code compares with null and would
    // turn undefined into NaN.
    getItem: (key: string) => kept[key] ?? null,
    setItem: (key: string, value: string) => void Object.assign(kept, { [key]: value }),
    removeItem: (key: string) => void Reflect.deleteProperty(kept, key),
  })
  vi.useFakeTimers()
  const { connectCloud } = await import('@/ui/cloud')
  const { deleteProjects } = await import('./deletion')
  const { changeProjects, loadProjects, projectList } = await import('./list')
  const { cloudCopyOf, setCloudCopy } = await import('./cloudCopies')
  connectCloud()
  const load = async () => {
    await loadProjects()
    // Work that was put off by a timer has to be done before the list is looked at.
    await vi.runAllTimersAsync()
  }
  await load()
  const shown = () => projectList.get().projects.map(({ id }) => id)
  expect(shown()).toEqual(['a'])
  signIn({ id: 'ada' })
  expect(shown()).toEqual(['a'])
  signIn(null)
  expect(shown()).toEqual([])
  await load()

  const deletion = deleteProjects([{ id: 'a', name: 'Reel', path: null }])
  await load()
  expect(shown()).toEqual([])
  // finish has not been called, so the project is hidden here and untouched there.
  expect(deleteProject).not.toHaveBeenCalled()
  deletion.undo()
  await load()
  expect(shown()).toEqual(['a'])

  const [entry] = projectList.get().projects
  const last = deleteProjects([entry!])
  // Another computer saves it meanwhile.
  projects = projects.map((project) => ({ ...project, revision: 8 }))
  // The project stood at revision 7 when it was deleted and is at 8 now, so it has to stay, and a
  // toast has to say so.
  await last.finish()
  await load()
  expect([shown(), info.mock.lastCall]).toEqual([['a'], [expect.stringContaining('„Reel“ bleibt')]])

  // This time the list has seen revision 8, nobody saves in between, and the deletion goes
  // through.
  await deleteProjects([projectList.get().projects[0]!]).finish()
  await load()
  expect([shown(), projects]).toEqual([[], []])

  // Another computer has deleted it there.
  changeProjects(() => [{ id: 'b', name: 'Film', path: '/b' } as HomeProjectEntry])
  // The project has a folder, so it stays listed although the cloud is empty; what was known of
  // its copy there must be forgotten.
  setCloudCopy('b', { kind: 'current', at: Date.now() - 1 })
  await load()
  expect([shown(), cloudCopyOf('b')]).toEqual([['b'], null])
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('who brings an old state back from the trash and deletes it again leaves what others have saved since', async () => {
  // The modules keep the list and the known revisions in memory; without fresh ones, the test
  // before would show through.
  vi.resetModules()
  const kept = new Map<string, string>()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, value: string) => kept.set(key, value),
    removeItem: (key: string) => kept.delete(key),
  })
  const film = { id: 'c', name: 'Film', path: '/c', thumbnail: 'data:' }
  const listAll = async () => ({ success: true, projects: [film] })
  vi.stubGlobal('desktopApi', { projectAPI: { listAll } })
  const { changeProjects, deleteProjects, loadProjects, projectList, wasDeleted } = await import('.')
  // The same project as the cloud has it, at revision 9, while this computer has an older state on
  // its disk.
  const theirs = { ...film, path: null, cloudOnly: true, cloudSynced: true, cloudRevision: 9 }
  changeProjects(() => [theirs as unknown as HomeProjectEntry])
  await loadProjects()
  expect(projectList.get().projects).toMatchObject([{ path: '/c', cloudSynced: true }])
  deleteProjects(projectList.get().projects)
  // No revision of it is stored here, so noteDeletedRevisions falls back to the entry's
  // cloudRevision. The merged entry must not carry the 9, or deleting the old state would count
  // for the newer one.
  expect(wasDeleted('c', 9)).toBe(false)
  vi.unstubAllGlobals()
})
