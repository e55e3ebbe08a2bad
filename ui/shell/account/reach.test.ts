import { afterEach, expect, test, vi } from 'vitest'
import { isReachable } from './reach'

afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

test('a server that does not answer is given up soon, one that has answered is not asked again at once', async () => {
  const limits: number[] = []
  vi.spyOn(AbortSignal, 'timeout').mockImplementation((ms) => {
    limits.push(ms)
    return AbortSignal.abort(new DOMException('', 'TimeoutError'))
  })
  const ask = vi.fn(async (_: string, { signal }: RequestInit) => signal!.throwIfAborted())
  vi.stubGlobal('fetch', ask)
  expect(await isReachable(['http://a', 'http://b'])).toBe(false)
  expect(limits[0]).toBeLessThanOrEqual(10_000)
  ask.mockResolvedValue(undefined)
  expect(await isReachable(['http://a'])).toBe(true)
  const asked = ask.mock.calls.length
  expect(await isReachable(['http://a'])).toBe(true)
  expect(ask.mock.calls.length).toBe(asked)
})
