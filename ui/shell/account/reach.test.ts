/*
 * Checks that servers count as reachable only if all of them answer, and that the wait for each is
 * limited to ten seconds.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { isReachable } from './reach'

afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

test('a server that does not answer is given up soon', async () => {
  const limits: number[] = []
  // Notes the limit and returns a signal that is already aborted, so the silent server fails
  // without any waiting.
  vi.spyOn(AbortSignal, 'timeout').mockImplementation((ms) => {
    limits.push(ms)
    return AbortSignal.abort(new DOMException('', 'TimeoutError'))
  })
  const ask = async (server: string, { signal }: RequestInit) =>
    server === 'http://a' || signal!.throwIfAborted()
  vi.stubGlobal('fetch', ask)
  expect(await isReachable(['http://a'])).toBe(true)
  expect(await isReachable(['http://a', 'http://b'])).toBe(false)
  expect(Math.max(...limits)).toBeLessThanOrEqual(10_000)
})
