/*
 * Checks on fake timers how long `releaseEngines` waits for memory. A constant 4 GB brings no
 * gain, so it gives up after 30 s. With one more GB every 20 s, the needed 9.6 of 16 GB are there
 * after 112 s, and the poll at 115 s sees them.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { releaseEngines } from './room'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const GB = 1024

test.each([
  ['that programs keep', () => 4, 30, 'der Lauf geht weiter'],
  ['that comes free bit by bit', (seconds: number) => 4 + seconds / 20, 115, 'wartet'],
])('memory %s is waited for as long as that helps', async (_, freeAfter, seconds, last) => {
  const begin = Date.now()
  const passed = () => (Date.now() - begin) / 1000
  const told: string[] = []
  const released = releaseEngines(
    {
      systemMemory: async () => ({ availableMb: freeAfter(passed()) * GB, totalMb: 16 * GB, comfyMb: null }),
      tell: ({ message }) => void told.push(message!),
    },
    { signal: new AbortController().signal },
    { needsRoom: true },
  ).then(passed)
  await vi.runAllTimersAsync()
  expect(await released).toBe(seconds)
  expect(told.at(-1)).toContain(last)
})
