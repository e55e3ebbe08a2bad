import { expect, test } from 'vitest'
import { animationFrameAt } from './animatedImage'
import { type DrawingStage, LatePictures } from './latePictures'
import { shrinkInto, smallSize } from './smallPicture'

test('a frame is drawn at once when all its pictures are ready, each after what it reads', async () => {
  const late = new LatePictures()
  const log: string[] = []
  const add = (name: string, stage: DrawingStage, delay: number) =>
    late.add({
      clipId: name,
      stage,
      prepare: async () => {
        await new Promise((resolve) => setTimeout(resolve, delay))
        log.push(`${name} ready`)
        return () => log.push(name)
      },
    })
  add('copy', 'copy', 0)
  add('effect', 'effect', 10)
  add('slow', 'picture', 20)
  await late.settle()
  expect(log).toEqual(['copy ready', 'effect ready', 'slow ready', 'slow', 'effect', 'copy'])
})

test('a picture that appears while others are waited for belongs to the frame; one that goes does not', async () => {
  const late = new LatePictures()
  const drawn: string[] = []
  const picture = (clipId: string, then?: () => void) => ({
    clipId,
    stage: 'picture' as const,
    prepare: () => {
      then?.()
      return () => void drawn.push(clipId)
    },
  })
  const removeOld = late.add(picture('undecodable', () => queueMicrotask(replace)))
  const replace = () => {
    removeOld()
    late.add(picture('element instead'))
  }
  await late.settle()
  expect(drawn).toEqual(['element instead'])
})

test('a clip that cannot be drawn fails the frame', async () => {
  const late = new LatePictures()
  late.add({ clipId: 'c', stage: 'picture', prepare: () => Promise.reject(new Error('broken')) })
  await expect(late.settle()).rejects.toThrow('broken')
})

test.each([
  [0, [1, 2, 3, 4, 5, 6, 7, 8]],
  [90, [5, 1, 6, 2, 7, 3, 8, 4]],
  [180, [8, 7, 6, 5, 4, 3, 2, 1]],
  [270, [4, 8, 3, 7, 2, 6, 1, 5]],
] as const)('a film that is stored turned by %i° is small and upright', (turn, luma) => {
  const buffer = Uint8Array.from([1, 2, 3, 4, 5, 6, 7, 8, 21, 22, 31, 32])
  const layout = [
    { offset: 0, stride: 4 },
    { offset: 8, stride: 2 },
    { offset: 10, stride: 2 },
  ]
  const target = new Uint8Array(12)
  shrinkInto(target, { buffer, layout, width: 4, height: 2 }, 1, turn)
  const colours = turn === 0 || turn === 90 ? [21, 22, 31, 32] : [22, 21, 32, 31]
  expect([...target]).toEqual([...luma, ...colours])
  expect(smallSize({ width: 4, height: 2 }, 1, turn)).toEqual(
    turn % 180 ? { width: 2, height: 4 } : { width: 4, height: 2 },
  )
})

test('a film at half its size shows the means of its pixels', () => {
  const [width, height] = [8, 4]
  const luma = [0, 2, 10, 10, 200, 200, 0, 0, 4, 6, 10, 10, 200, 200, 100, 100]
  const buffer = Uint8Array.from([...luma, ...luma, ...Array(8).fill(50), ...Array(8).fill(90)])
  const layout = [
    { offset: 0, stride: 8 },
    { offset: 32, stride: 4 },
    { offset: 40, stride: 4 },
  ]
  const target = new Uint8Array(12)
  shrinkInto(target, { buffer, layout, width, height }, 2, 0)
  expect([...target]).toEqual([3, 10, 200, 50, 3, 10, 200, 50, 50, 50, 90, 90])
})

test.each([
  [10, 30, 3],
  [25, 50, 2],
])('a moving image of %i pictures a second lasts as long in each of %i frames', (rate, fps, each) => {
  const ends: number[] = []
  for (let picture = 0; picture < 12; picture++) ends.push((ends.at(-1) ?? 0) + 1 / rate)
  const frames = Array.from({ length: 24 * each }, (_, frame) => animationFrameAt({ ends }, frame / fps))
  expect(frames).toEqual(frames.map((_, frame) => Math.floor(frame / each) % 12))
})
