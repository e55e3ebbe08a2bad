import { expect, test, vi } from 'vitest'

const toast = vi.hoisted(() => ({ success: vi.fn(), persistentError: vi.fn(), hasWorked: vi.fn() }))
vi.mock('@/ui/shell/toast', () => ({ globalToast: toast }))
const { followExportQueue, watchExport } = await import('./store')

test('that a film failed is no longer said once it is made, also in front of whoever watches that', async () => {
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
})
