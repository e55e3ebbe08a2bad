import { expect, test } from 'vitest'
import { grabFrame, reducedFrameSize, thumbDifference } from './grabFrame'

test.each([
  [1920, 1080, 1280, 720],
  [1080, 1920, 720, 1280],
  [2560, 1080, 1706, 720],
])('%i × %i is chained at %i × %i', (width, height, ...smaller) => {
  expect(Object.values(reducedFrameSize({ width, height }))).toEqual(smaller)
})

test('pictures of one size are compared', () => {
  const plain = (value: number, cells = 4) => ({ mean: value, thumb: new Uint8Array(cells).fill(value) })
  expect([plain(0), plain(255), plain(9, 5), null].map((other) => thumbDifference(plain(0), other))).toEqual([
    0,
    255,
    null,
    null,
  ])
})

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
