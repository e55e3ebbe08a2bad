/*
 * Checks when `startLocalServer` starts the server, with the availability check and the desktop
 * API replaced.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { startLocalServer } from './server'

// Always unreachable, so each case gets past the first return and the status alone decides.
vi.mock('@/making/generation', () => ({
  refreshLocalAvailability: async () => ({ ok: false, code: 'unreachable' }),
}))
afterEach(() => vi.unstubAllGlobals())

test.each([
  ['here is started', { installed: true, error: null }, 1],
  ['that is not installed is not', { installed: false, error: null }, 0],
  ['on another computer is not', { installed: true, error: 'ComfyUI antwortet nicht.' }, 0],
])('before a film, a generation server %s', async (_, status, starts) => {
  const comfy = { status: async () => status, start: vi.fn(async () => {}) }
  vi.stubGlobal('desktopApi', { comfy })
  const notice = vi.fn()
  await startLocalServer(notice)
  // The notice and the start go together: both happen once or neither does.
  expect([comfy.start.mock.calls.length, notice.mock.calls.length]).toEqual([starts, starts])
})
