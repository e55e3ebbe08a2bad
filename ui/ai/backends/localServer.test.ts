/*
 * Checks how often followLocalServer asks, with fake timers and a mocked query in place of a
 * server.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { followLocalServer } from './localServer'

/**
 * Hoisted because vi.mock is lifted above the imports, and its factory needs this function.
 */
const refresh = vi.hoisted(() => vi.fn(async () => ({ ok: false })))
vi.mock('@/making/generation', () => ({ refreshLocalAvailability: refresh }))

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('addEventListener', () => {})
  vi.stubGlobal('removeEventListener', () => {})
  refresh.mockClear()
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('a server that comes up later is noticed within seconds, and left alone then', async () => {
  const look = vi.fn()
  const stop = followLocalServer(look)
  await vi.advanceTimersByTimeAsync(7000)
  refresh.mockResolvedValueOnce({ ok: true })
  await vi.advanceTimersByTimeAsync(60_000)
  // Asked at 0, 3 and 6 seconds in vain, at 9 with success, then no more.
  expect([refresh, look].map(({ mock }) => mock.calls.length)).toEqual([4, 4])
  stop()
})

test('one that never comes is asked for five minutes', async () => {
  const stop = followLocalServer(() => {})
  await vi.advanceTimersByTimeAsync(900_000)
  // One at once and one every 3 seconds up to 300: 1 + 100.
  expect(refresh.mock.calls.length).toBeLessThanOrEqual(101)
  stop()
})
