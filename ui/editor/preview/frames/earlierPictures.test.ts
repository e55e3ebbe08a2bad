import { afterEach, expect, test, vi } from 'vitest'
import type { ClipPicture } from '@/ui/render/effects'
import { EarlierPictures } from './earlierPictures'

vi.mock('./frameReader', () => ({
  FrameReader: class {
    close() {}
    async frameAt(time: number) {
      await Promise.resolve()
      return {
        frame: {
          displayWidth: 8,
          displayHeight: 4,
          draw: (context: { drawImage(picture: unknown): void }) => context.drawImage(time),
        },
      }
    }
  },
}))

class Copy {
  of: unknown
  getContext = () => ({ drawImage: (picture: unknown) => (this.of = picture) })
}
afterEach(() => void vi.unstubAllGlobals())

test('while a clip plays, a frame stays the picture that was first seen for it', () => {
  vi.stubGlobal('OffscreenCanvas', Copy)
  const pictures = new EarlierPictures()
  const play = (times: number[], seen: string) =>
    pictures.keep('a.mp4', times, seen as unknown as ClipPicture, 8, 4)
  const known = (time: number) => (pictures.at(time) as unknown as Copy | undefined)?.of
  play([0.1], 'first')
  play([0.1], 'a moment later')
  play([0.2, 0.1], 'second')
  expect([0.1, 0.2].map(known)).toEqual(['first', 'second'])
  play([0.3, 0.2], 'third')
  expect(known(0.1)).toBeUndefined()
  pictures.keep('b.mp4', [0.3, 0.2], 'of another file' as unknown as ClipPicture, 8, 4)
  expect([0.2, 0.3].map(known)).toEqual([undefined, 'of another file'])
})

test('whoever asked for pictures has them, also when others were asked for meanwhile', async () => {
  vi.stubGlobal('OffscreenCanvas', Copy)
  const pictures = new EarlierPictures()
  const first = pictures.load('a.mp4', [2, 1, 0], 8)
  const second = pictures.load('a.mp4', [3, 2, 1], 8)
  expect(await first).toBe(true)
  expect([3, 2, 1, 0].map((time) => (pictures.at(time) as unknown as Copy | undefined)?.of)).toEqual([
    ...[3, 2, 1],
    undefined,
  ])
  expect(await second).toBe(true)
  expect(await pictures.load('a.mp4', [3, 2], 8)).toBe(false)
})
