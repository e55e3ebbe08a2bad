/*
 * Tests the level cache through its public functions, with fetch and AudioContext replaced so that
 * neither network nor decoder is needed. precomputeAudioLevels returns before the levels exist, so
 * the first two tests poll hasAudioLevels before they read a value. Stubs are set before and
 * removed after each test, but the cache is not emptied, so each test needs ids of its own.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { audioLevelAt, forgetAudioLevels, hasAudioLevels, precomputeAudioLevels } from '.'

const RATE = 48_000

class FakeAudioContext {
  state = 'running'
  async decodeAudioData(bytes: ArrayBuffer) {
    // The bytes are taken directly as 32-bit samples, so 48,000 floats make one second of mono
    // sound.
    const samples = new Float32Array(bytes)
    return {
      duration: samples.length / RATE,
      sampleRate: RATE,
      numberOfChannels: 1,
      getChannelData: () => samples,
    }
  }
}

const answer = (bytes: ArrayBuffer, length = bytes.byteLength) =>
  vi.fn(async () => new Response(bytes, { headers: { 'content-length': String(length) } }))

beforeEach(() => {
  vi.stubGlobal('ZRQ_ENABLE_VU_PRECOMPUTE', true)
  vi.stubGlobal('AudioContext', FakeAudioContext)
})
afterEach(() => vi.unstubAllGlobals())

test('levels follow the loudness of the sound over time', async () => {
  // Half a second of silence, then a steady 0.25, which the gain of 2 turns into 0.5. Times
  // outside the sound, here 9 and -1, read as 0.
  const samples = new Float32Array(RATE).fill(0.25, RATE / 2)
  vi.stubGlobal('fetch', answer(samples.buffer))
  precomputeAudioLevels('a', 'local-media://a')
  await vi.waitFor(() => expect(hasAudioLevels('a')).toBe(true), { timeout: 60_000 })
  expect([
    audioLevelAt('a', 0.2),
    audioLevelAt('a', 0.7),
    audioLevelAt('a', 9),
    audioLevelAt('a', -1),
  ]).toEqual([0, 0.5, 0, 0])
  forgetAudioLevels('a')
  expect(hasAudioLevels('a')).toBe(false)
})

test('a file that is too large is not read', async () => {
  // Only the declared length is over the limit. The failed item still counts as present, with
  // level 0.
  vi.stubGlobal('fetch', answer(new ArrayBuffer(8), 200 * 1024 * 1024))
  precomputeAudioLevels('big', 'local-media://big')
  await vi.waitFor(() => expect(hasAudioLevels('big')).toBe(true), { timeout: 60_000 })
  expect(audioLevelAt('big', 0)).toBe(0)
})

test('switched off, nothing is downloaded, and 32 items are kept', () => {
  const fetch = answer(new ArrayBuffer(8))
  vi.stubGlobal('fetch', fetch)
  vi.stubGlobal('ZRQ_ENABLE_VU_PRECOMPUTE', undefined)
  // The 33rd id pushes out the first one, m0.
  for (let i = 0; i < 33; i++) precomputeAudioLevels(`m${i}`, 'x')
  expect([hasAudioLevels('m0'), hasAudioLevels('m1'), fetch.mock.calls.length]).toEqual([false, true, 0])
})
