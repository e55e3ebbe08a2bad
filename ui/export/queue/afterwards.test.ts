/*
 * Follows finished films into the project that ordered them, with real render jobs and
 * followRenderedFilms between mocked neighbours. The tests write film states into a bare
 * exportQueue store by hand and read the outcome from the calls of importSources. The module under
 * test remembers imported ids for as long as it is loaded, so each test needs a film id of its
 * own.
 */
import { expect, test, vi } from 'vitest'
import type { EditorContextValue } from '@/ui/editor/state'

/**
 * Vitest lifts vi.mock above the imports, so the functions its factories use have to be hoisted as
 * well.
 */
const importSources = vi.hoisted(() => vi.fn(async () => []))
const error = vi.hoisted(() => vi.fn())
vi.mock('@/ui/shell/toast', () => ({ globalToast: { error } }))
vi.mock('@/ui/editor/media', () => ({ importSources }))
const registerProjectCompanion = vi.hoisted(() => vi.fn())
vi.mock('@/ui/projects', () => ({ registerProjectCompanion }))
vi.mock('./store', async () => {
  const { createStore } = await import('@/common/store')
  return { exportQueue: createStore([]), followExportQueue: async () => {} }
})
const { followRenderedFilms } = await import('./afterwards')
const { addJob, changeJob, isSeenIn, renderJobs } = await import('./jobs')
const { BUILTIN_OUTPUT_MODULES } = await import('./modules')
const { exportQueue } = await import('./store')

/**
 * Returns the unsubscribe function, so open(project)() opens a project and closes it at once;
 * films already complete are handled before the closing.
 */
const open = (currentProjectPath: string, projectId?: string) =>
  followRenderedFilms({
    view: { get: () => ({ currentProjectPath, projectId }) },
  } as unknown as EditorContextValue)

test('a film that is finished while its project is closed comes into it later, once', async () => {
  const afterwards = { importsResult: true, opensFolder: false, projectPath: '/Meer' }
  addJob({
    projectPath: '/Meer',
    preset: BUILTIN_OUTPUT_MODULES[0]!,
    canvas: BUILTIN_OUTPUT_MODULES[0]!,
    renderPasses: ['beauty'],
    compositionId: null,
    compositionName: '',
    timeRange: null,
  })
  changeJob(renderJobs.get()[0]!.id, () => ({ films: ['f'], afterwards }))
  const close = open('/Berg')
  const film = { id: 'f', outputPath: '/r/Film.mp4', status: 'complete', result: { bytes: 5 } }
  // The second film belongs to no job, as jobOf finds none for its id, and must pass without an
  // import or a toast.
  exportQueue.set([film, { ...film, id: 'of the export dialog' }] as never)
  // One timer turn lets rejected promises of the subscriber reach the toast before it is checked.
  await new Promise((resolve) => setTimeout(resolve))
  expect(error).not.toHaveBeenCalled()
  expect(importSources).not.toHaveBeenCalled()
  close()
  for (const project of ['/Meer', '/Meer']) open(project)()
  expect(importSources.mock.calls).toEqual([
    [[{ name: 'MP4 1080p.mp4', type: 'video/mp4', size: 5, path: '/r/Film.mp4' }], expect.anything()],
  ])
})

test('a new project with the name of a deleted one gets none of its films', async () => {
  importSources.mockClear()
  const deleted = { projectPath: '/Meer', projectId: 'deleted' }
  renderJobs.set([])
  addJob({
    ...deleted,
    preset: BUILTIN_OUTPUT_MODULES[0]!,
    canvas: BUILTIN_OUTPUT_MODULES[0]!,
    renderPasses: ['beauty'],
    compositionId: null,
    compositionName: '',
    timeRange: null,
  })
  const seen = () =>
    [deleted, { ...deleted, projectId: 'new' }].map((home) => renderJobs.get().filter(isSeenIn(home)).length)
  // Path and name are equal here; the differing projectId alone hides the waiting job.
  expect(seen()).toEqual([1, 0])
  const afterwards = { ...deleted, importsResult: true, opensFolder: false }
  changeJob(renderJobs.get()[0]!.id, () => ({ films: ['d'], afterwards }))
  exportQueue.set([{ id: 'd', outputPath: '/r/Film.mp4', status: 'complete', result: { bytes: 5 } }] as never)
  // A refused import must not mark the film as imported, or its own project would get nothing on
  // the next line.
  open('/Meer', 'new')()
  expect(importSources).not.toHaveBeenCalled()
  open('/Meer', 'deleted')()
  expect(importSources).toHaveBeenCalledOnce()
})

test('jobs and films go with a project that is moved', async () => {
  importSources.mockClear()
  const wish = {
    projectPath: '/Meer',
    preset: BUILTIN_OUTPUT_MODULES[0]!,
    canvas: BUILTIN_OUTPUT_MODULES[0]!,
    renderPasses: ['beauty' as const],
    compositionId: null,
    compositionName: '',
    timeRange: null,
  }
  renderJobs.set([])
  for (const _ of ['started', 'waiting']) addJob(wish)
  const afterwards = { importsResult: true, opensFolder: false, projectPath: '/Meer' }
  changeJob(renderJobs.get()[0]!.id, () => ({ films: ['g'], afterwards }))
  // Plays the move through the handler that the jobs module registered on loading: the started job
  // gets a new afterwards, the waiting one a new projectPath.
  registerProjectCompanion.mock.lastCall![0].onMoved('/Meer', '/Serie/Meer')
  // The film still reports its old place; importFilm swaps the job's /Meer for the path of the
  // open project.
  const film = { id: 'g', outputPath: '/Meer/Renders/a.mp4', status: 'complete', result: { bytes: 5 } }
  exportQueue.set([film] as never)
  open('/Serie/Meer')()
  expect(importSources.mock.lastCall).toMatchObject([[{ path: '/Serie/Meer/Renders/a.mp4' }], {}])
  expect(renderJobs.get().map(isSeenIn({ projectPath: '/Serie/Meer' }))).toEqual([true, true])
})
