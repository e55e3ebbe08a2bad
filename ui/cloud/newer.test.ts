/*
 * Plays through both answers to a newer state in the cloud: taking it over, and keeping both. The
 * download hangs on a promise that the test resolves, which leaves time to edit meanwhile. A
 * shared list notes the order in which states are kept, replaced and loaded. Saves start a sync as
 * in the editor, to show that none gets through until the question is settled.
 */
import { expect, test, vi } from 'vitest'
import type { SavedProject } from '@/ui/editor/features'

const syncProject = vi.fn()
const manifest = { projectId: 'p1', revision: 9, assets: [{ assetId: 'a', remoteKey: '' }], timelineJson: {} }
/**
 * The promise's executor runs at once, so this holds the real resolver from the next line on.
 * Resolving a second time does no harm.
 */
let arrive = () => {}
const download = new Promise<void>((resolve) => (arrive = resolve))
const getProject = () => download.then(() => ({ success: true, data: { manifest } }))
const stateOf = async () => ({ success: true, data: { revision: 9, updatedAt: 9 } })
vi.mock('./cloudApi', () => ({ cloudApi: { getProject, syncProject, stateOf } }))
const offer = vi.fn()
vi.mock('@/ui/shell/toast', () => ({ globalToast: { info: (...told: unknown[]) => offer(...told) } }))

test('what is edited while a newer state is on its way is kept, and does not take its place', async () => {
  const kept = new Map<string, string>()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, value: string) => kept.set(key, value),
    removeItem: (key: string) => kept.delete(key),
  })
  const done: string[] = []
  let markers = 0
  const writeFile = vi.fn(async (_path: string, _text: string) => ({ success: true }))
  vi.stubGlobal('desktopApi', {
    fs: { writeFile },
    assetAPI: { list: async () => ({ success: true, assets: {} }) },
    timelineAPI: {
      // Replacing the timeline counts as the moment of a late edit: the state becomes 3 after 2
      // was kept, which forces a second round. There it is 3 already, and the loop ends.
      async save() {
        // A run edits once more at the last moment.
        markers = 3
        done.push('replaced')
        return { success: true }
      },
      load: async (_: string, version?: string) => ({ success: !version, timeline: {} }),
    },
  })
  const { takeNewer } = await import('./newer')
  const { syncSavedProject } = await import('./sync')
  const { cloudCopyOf, setCloudCopy } = await import('@/ui/projects')
  setCloudCopy('p1', { kind: 'newer', at: 9 })
  const editor = {
    view: { get: () => ({ currentProjectPath: '/p', projectManifest: null }) },
    getState: () => markers,
    dispatch: ({ type }: { type: string }) => void done.push(type),
    clearHistory: () => void done.push('no way back'),
    async saveProject() {
      done.push(`kept ${markers}`)
      await syncSavedProject({ projectId: 'p1', projectPath: '/p' } as SavedProject)
      return true
    },
  }
  // Not awaited: it waits for the download, so the edit to 2 below still comes before the own
  // state is kept.
  const taking = takeNewer(editor as never, 'p1')
  markers = 2
  // The question stays where it is.
  expect(cloudCopyOf('p1')).toMatchObject({ kind: 'newer' })
  arrive()
  await taking
  // No LOAD_MEDIA appears because the project has no media. The history is cleared last, since its
  // steps belong to the replaced state.
  expect(done).toEqual(['kept 2', 'replaced', 'kept 3', 'replaced', 'LOAD_PROJECT', 'no way back'])
  // Fifty saves later it is still there.
  expect(writeFile.mock.calls[0]![0]).toMatch(/^\/p\/timeline\/history\/turn_/)
  expect(offer, 'to go on with it').toHaveBeenCalledOnce()
  // The stubbed saveProject did call the sync twice; it was held back, or the own state would have
  // overwritten the newer one in the cloud.
  expect(syncProject).not.toHaveBeenCalled()
  expect(cloudCopyOf('p1')).toMatchObject({ kind: 'current' })
})

test('the question stays while the other state is copied, whatever is saved meanwhile', async () => {
  const { keepBoth } = await import('./newer')
  const { syncSavedProject } = await import('./sync')
  const { cloudCopyOf, setCloudCopy } = await import('@/ui/projects')
  setCloudCopy('p1', { kind: 'newer', at: 9 })
  arrive()
  // Saves in the middle of copying, then fails with the current kind in its error text. The
  // rejection below thus tells what the question was at that moment.
  const create = async () => {
    void syncSavedProject({ projectId: 'p1', projectPath: '/p' } as SavedProject)
    return { success: false, error: `Frage: ${cloudCopyOf('p1')?.kind}` }
  }
  vi.stubGlobal('desktopApi', {
    assetAPI: { list: async () => ({ success: true, assets: {} }) },
    projectAPI: { listAll: async () => ({ success: true, projects: [] }), create },
  })
  await expect(keepBoth({} as never, 'p1')).rejects.toThrow('Frage: newer')
})
