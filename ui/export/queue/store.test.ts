import { expect, test, vi } from 'vitest'

const toast = vi.hoisted(() => ({
  success: vi.fn(),
  warning: vi.fn(),
  persistentError: vi.fn(),
  hasWorked: vi.fn(),
}))
vi.mock('@/ui/shell/toast', () => ({ globalToast: toast }))
vi.mock('./made', () => ({ rememberFilm() {}, lackOf: async () => 'Was neu ist, fehlt im Video.' }))
const { followExportQueue, watchExport } = await import('./store')

test('films that were being made when the application ended are named at the next start, once', async () => {
  const stored = new Map<string, string>()
  const storage = { getItem: (key: string) => stored.get(key), setItem: stored.set.bind(stored) }
  vi.stubGlobal('localStorage', storage)
  vi.stubGlobal('addEventListener', () => {})
  const start = async (...atWork: object[]) => {
    vi.resetModules()
    let tell = (_: object[]) => {}
    const onQueueChanged = (listener: typeof tell) => (tell = listener)
    vi.stubGlobal('desktopApi', { exportAPI: { onQueueChanged, getQueue: async () => [] } })
    await (await import('./store')).followExportQueue()
    if (atWork.length > 0) tell(atWork)
  }
  const done = { id: '1', status: 'complete', outputPath: '/Strand.mp4' }
  await start(done, { id: '2', status: 'processing', outputPath: '/Meer.mp4' })
  expect(toast.warning).not.toHaveBeenCalled()
  await start()
  await start()
  expect(toast.warning).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('„Meer.mp4“'), 0)
})

test('the end of a film is told with what that lacks, and no longer that it failed once it is made', async () => {
  let tell = (_: object[]) => {}
  const exportAPI = { onQueueChanged: (listener: typeof tell) => (tell = listener), getQueue: async () => [] }
  vi.stubGlobal('desktopApi', { exportAPI })
  vi.stubGlobal('addEventListener', () => {})
  await followExportQueue()
  const film = (id: string, status: string) => ({ id, status, outputPath: '/Film.mp4', error: 'Platte voll' })
  tell([film('1', 'processing')])
  tell([film('1', 'error')])
  expect(toast.persistentError).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('voll'), '/Film.mp4')
  watchExport('2')
  tell([film('1', 'error'), film('2', 'processing')])
  expect(toast.hasWorked).not.toHaveBeenCalled()
  tell([film('1', 'error'), film('2', 'complete')])
  expect(toast.hasWorked).toHaveBeenCalledExactlyOnceWith('/Film.mp4')
  // Whoever has edited on meanwhile would hand on the film of before.
  tell([film('3', 'processing')])
  tell([film('3', 'complete')])
  await vi.waitFor(() =>
    expect(toast.success).toHaveBeenCalledExactlyOnceWith(
      '„Film.mp4“ ist exportiert. Was neu ist, fehlt im Video.',
      6000,
    ),
  )
})
