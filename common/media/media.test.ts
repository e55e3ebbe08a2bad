/*
 * Checks by example when a video gets a light copy, when people are told that one is coming, how
 * file names map to types, and that base64 keeps bytes whole. Each table row is spread over a base
 * record, so it names just the facts that differ.
 */
import { expect, test } from 'vitest'
import { assetNeedsProxy, awaitsProxy, base64Of, bytesOf, contentTypeOf, isPlayed, mediaKindOf } from '.'

/**
 * Stays within each limit and lies exactly on the one for pixels: 1920 × 1080 isn't more than
 * itself, so the empty row expects false.
 */
const film = { type: 'video', width: 1920, height: 1080, fps: 30, size: 150 * 2 ** 20, codec: 'h264' }

test.each([
  [{}, false],
  [{ width: 2560, height: 1440 }, true],
  [{ fps: 120 }, true],
  [{ size: 201 * 2 ** 20 }, true],
  [{ codec: 'prores' }, true],
  [{ codec: 'HEVC' }, true],
  [{ codec: 'mpeg2video' }, true],
  [{ filename: 'old.AVI' }, true],
  [{ pixelFormat: 'yuv420p10le' }, true],
  [{ pix_fmt: 'p010' }, true],
  [{ pixelFormat: 'yuv420p', codec: 'vp9' }, false],
  [{ type: 'image', width: 9000 }, false],
])('a full-HD film with %o needs a light copy: %s', (facts, expected) => {
  expect(assetNeedsProxy({ ...film, ...facts })).toBe(expected)
})

test.each([
  [{ proxyStatus: 'pending' }, true],
  [{ proxyStatus: 'generating', status: 'replaced' }, true],
  [{ proxyStatus: 'pending', status: 'offline' }, false],
  [{ proxyStatus: 'failed' }, false],
  [{ proxyStatus: null }, false],
])('people are told that a light copy comes where it does: %o', (facts, expected) => {
  expect(awaitsProxy({ needsProxy: true, ...facts })).toBe(expected)
})

test('types go by the last extension, in any case', () => {
  expect(mediaKindOf('/a.b/Clip.MP4')).toBe('video')
  expect(mediaKindOf('C:\\Fotos.png\\foto.xyz')).toBeNull()
  expect(mediaKindOf('constructor')).toBeNull()
  expect(contentTypeOf('a.tar.webm')).toBe('video/webm')
  expect(contentTypeOf('a')).toBe('application/octet-stream')
  expect([isPlayed('a.mp3'), isPlayed('a.flv'), isPlayed('a.png')]).toEqual([true, false, false])
})

test('a file of any length becomes text and comes back whole', async () => {
  // Values wrap at 256 as bytes. The length takes nine pieces of 12288 bytes; the last has 1697,
  // two over a multiple of three, so padding appears only at the very end.
  const file = Buffer.from(Array.from({ length: 100_001 }, (_, at) => at * 7))
  const text = await base64Of(new Blob([file]))
  expect(text).toBe(file.toString('base64'))
  expect(file.equals(bytesOf(`data:image/png;base64,${text}`))).toBe(true)
})
