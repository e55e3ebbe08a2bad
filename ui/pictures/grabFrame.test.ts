/*
 * Checks grabFrame with a stubbed host: its answer is filled up with the JPEG type and a size of
 * 0, and a failed answer without an address for the page gives null.
 */
import { expect, test } from 'vitest'
import { grabFrame } from './grabFrame'

test('the host reads a film that lies on the disk; a film that is nowhere has no picture', async () => {
  const api = (answer: object) => ({ ffmpegEncodeAPI: { extractFrame: async () => answer } }) as never
  const film = { path: '/a.mp4' }
  expect(await grabFrame(film, 'last', {}, api({ success: true, base64: 'x' }))).toEqual({
    base64: 'x',
    mimeType: 'image/jpeg',
    dataUrl: 'data:image/jpeg;base64,x',
    width: 0,
    height: 0,
  })
  expect(await grabFrame(film, 'last', {}, api({ success: false, error: 'kaputt' }))).toBeNull()
})
