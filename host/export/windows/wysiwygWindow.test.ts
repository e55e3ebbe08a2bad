import { expect, test, vi } from 'vitest'
import type { Shell } from '@/platform/shell'
import { mountExportWindow } from './wysiwygWindow'

test.each([
  ['once, as on a busy computer', 1, true],
  ['again and again', 2, false],
])('a window of a film that fails to open %s', async (_, failures, isThere) => {
  const page = { on() {}, evaluate: async () => undefined, workedSeconds: async () => 0, close: vi.fn() }
  const openRenderWindow = vi.fn(async () => page)
  for (let i = 0; i < failures; i++) openRenderWindow.mockRejectedValueOnce(new Error('did not open'))
  const shell = { openRenderWindow } as unknown as Shell
  const window = mountExportWindow(shell, { payload: '{}', width: 64, height: 36, log: () => {} })
  if (isThere) expect((await window).window).toBe(page)
  else await expect(window).rejects.toMatchObject({ code: 'MOUNT_FAILED' })
})
