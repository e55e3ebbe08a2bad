/*
 * Checks which stretches of a timeline count as changed, when a stored frame may be used again,
 * and how long results and hashes are kept. Time is faked, so ages pass at once, and localStorage
 * is replaced by a map that is emptied before each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { TimelineClip, TimelineTrack } from '@/common/project'
import { computeSmartRenderSegments, djb2Base36, SmartRenderCache, smartRenderFrameKey } from '.'

const stored = new Map<string, string>()
beforeEach(() => {
  vi.useFakeTimers()
  stored.clear()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
    removeItem: (key: string) => stored.delete(key),
  })
})
afterEach(() => vi.useRealTimers())

const clip = (
  id: string,
  start: number,
  duration: number,
  changes: Partial<TimelineClip> = {},
): TimelineClip => ({
  ...{ id, type: 'video', start, duration, ...changes },
})
const track = (clips: TimelineClip[], muted = false): TimelineTrack => ({
  ...{ id: 't1', name: 'V1', type: 'video', clips, muted },
})

// The hash is a signed number of 32 bits in base 36, so longer texts can give a minus. The empty
// text leaves the starting value 5381, which is 45h.
test.each([
  ['', '45h'],
  ['abc', '3772q3'],
  ['abcdefghij', '-k3jrc4'],
])('the hash of "%s" stays what earlier exports stored', (text, hash) => expect(djb2Base36(text)).toBe(hash))

test('only the stretches that a change touches count as changed', () => {
  // Clip a runs from 4 to 6 and b from 6 to 12, so a touches the first two stretches and b the
  // last two.
  const clips = [clip('a', 4, 2), clip('b', 6, 6)]
  const { segments, hashes } = computeSmartRenderSegments([track(clips)], 12)
  expect(segments.map(({ start, end, changed }) => [start, end, changed])).toEqual([
    [0, 5, true],
    [5, 10, true],
    [10, 12, true],
  ])
  const changedAfter = (...tracks: TimelineTrack[]) =>
    computeSmartRenderSegments(tracks, 12, hashes).segments.map(({ changed }) => changed)
  expect(changedAfter(track(clips))).toEqual([false, false, false])
  // Now a ends at 5, just where the second stretch starts, and so no longer belongs to it. That
  // changes the second hash as well as the first.
  expect(changedAfter(track([clip('a', 4, 1), clips[1]!]))).toEqual([true, true, false])
  expect(changedAfter(track([clips[0]!, clip('b', 6, 6, { blendMode: 'screen' })]))).toEqual([
    false,
    true,
    true,
  ])
  // The state of a track goes into the hash of each stretch, whatever clips lie there.
  expect(changedAfter(track(clips, true))).toEqual([true, true, true])
})

test('a stored frame stands in only for the very same picture', () => {
  const title = clip('t', 0, 5, { type: 'text', text: 'Meer' })
  const facts = { hash: 'x', frame: 3, width: 1920, height: 1080, clips: [title], sourceDates: [1] }
  const others = [{ clips: [{ ...title, text: 'See' }] }, { width: 1280 }, { sourceDates: [2] }]
  const keys = [{}, ...others].map((changes) => smartRenderFrameKey({ ...facts, ...changes }))
  // The unchanged facts and the three variations must give four different keys.
  expect(new Set(keys).size).toBe(4)
  expect(smartRenderFrameKey({ ...facts })).toBe(keys[0])
})

test('the oldest of too many results goes, and every one after half an hour', () => {
  const cache = new SmartRenderCache()
  for (let i = 0; i < 200; i++) {
    cache.put(`k${i}`, { size: 1024 ** 2 })
    // Gives the entries different ages, so that it is clear which is the oldest.
    vi.advanceTimersByTime(1)
  }
  // Reading renews k0, which leaves k1 as the oldest when the next one needs room.
  cache.get('k0')
  cache.put('new', {})
  // One megabyte went with k1, and the new entry has no size: 199 are left.
  expect([cache.has('k0'), cache.has('k1'), cache.getStats().sizeMB]).toEqual([true, false, '199.0'])
  vi.advanceTimersByTime(31 * 60_000)
  expect(cache.has('k0')).toBe(false)
  // Asking for k0 removed that one alone; the others stay until they are cleaned up.
  cache.cleanup()
  expect(cache.getStats().entries).toBe(0)
})

test('hashes are kept for a week', async () => {
  const cache = new SmartRenderCache()
  await cache.persistHashes('p', { 0: 'a' })
  expect(cache.loadHashes('p')).toEqual({ 0: 'a' })
  vi.advanceTimersByTime(8 * 24 * 3600_000)
  expect(cache.loadHashes('p')).toBeNull()
  // Loading hashes that are too old also deletes them.
  expect(stored.size).toBe(0)
})
