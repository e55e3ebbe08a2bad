/*
 * Checks that a silent cloud is given up within a bounded time, that a recent answer spares the
 * next question, and that errors from the cloud's clients come out as German phrases. The first
 * test imports the module only inside its body, after a reset, because the time of the last answer
 * lives in a module variable.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { cloudReason } from './inWords'

beforeEach(() => vi.resetModules())

test('a cloud that does not answer is given up soon, one that has answered is not asked again at once', async () => {
  const { isReachable } = await import('./reach')
  const limits: number[] = []
  vi.spyOn(AbortSignal, 'timeout').mockImplementation((ms) => {
    limits.push(ms)
    return AbortSignal.abort(new DOMException('', 'TimeoutError'))
  })
  // Rejects as a real fetch would, since the stubbed timeout hands out signals that are already
  // aborted.
  const ask = vi.fn(async (_: string, { signal }: RequestInit) => signal!.throwIfAborted())
  vi.stubGlobal('fetch', ask)
  expect(await isReachable(['http://a', 'http://b'])).toBe(false)
  expect(limits[0]).toBeLessThanOrEqual(10_000)
  // From here the stub ignores the aborted signal, so the server counts as answering.
  ask.mockResolvedValue(undefined)
  expect(await isReachable(['http://a'])).toBe(true)
  const asked = ask.mock.calls.length
  expect(await isReachable(['http://a'])).toBe(true)
  expect(ask.mock.calls.length).toBe(asked)
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

test.each([
  [{ code: 'storage/retry-limit-exceeded', message: 'Max retry time' }, 'nicht erreichbar'],
  [new TypeError('Failed to fetch'), 'nicht erreichbar'],
  [{ code: 'permission-denied' }, 'erlaubt das nicht'],
  [new Error('Firebase Storage: an unknown error'), 'Versuche es später'],
])('what the cloud refuses is said in words: %o', (error, words) => {
  expect(cloudReason(error)).toContain(words)
})
