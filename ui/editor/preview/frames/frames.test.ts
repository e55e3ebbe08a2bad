import { expect, test } from 'vitest'
import { type DrawingStage, LatePictures } from './latePictures'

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
