/*
 * Checks that a painted stroke stays on its pictures of the medium, whether or not the clip was
 * turned round since. Each row paints on the fourth picture, then asks `effectFrameOf` for the
 * source time of all ten pictures and keeps those within the stroke's frames.
 */
import { expect, test } from 'vitest'
import type { ActiveClip } from '@/common/timeline'
import { effectFrameOf } from '../../layers/effectFrame'
import type { Scene } from '../../layers/scene'
import { paintedFrames } from './paintedFrames'

const FPS = 10
/** Ten pictures; backwards, a copy plays them from the last one on. */
const forwards = { inPoint: 2, outPoint: 3, duration: 1, mediaItem: { fps: FPS } }
const backwards = { ...forwards, isReversed: true, reversedMediaPath: '/back.mp4', reversedSourceIn: 2 }
const scene = { fps: FPS } as Scene
const clipAt = (clip: object, picture: number) =>
  ({ ...clip, clipTime: 2 + picture / FPS, timelineClipTime: picture / FPS }) as unknown as ActiveClip

// Picture 3 forwards is frame 23 of the medium, which the reversed clip shows as picture 9 - 3 =
// 6. So a range from 23 on covers pictures 0 to 6 there.
test.each([
  ['single', forwards, forwards, [3]],
  ['single', forwards, backwards, [6]],
  ['single', backwards, forwards, [6]],
  ['range', forwards, backwards, [0, 1, 2, 3, 4, 5, 6]],
  ['range', backwards, backwards, [3, 4, 5, 6, 7, 8, 9]],
] as const)(
  'a stroke for %s, painted on the fourth picture, stays on its pictures',
  (duration, on, now, seen) => {
    const { frame, frameRange = [frame, frame] } = paintedFrames(clipAt(on, 3), FPS, duration)
    const isSeen = (picture: number) => {
      const shown = effectFrameOf(clipAt(now, picture), scene, { width: 4, height: 4 }, { scale: 1 })
      const at = Math.round(shown.clipSourceTime * FPS)
      return at >= frameRange[0] && at <= frameRange[1]
    }
    expect([0, 1, 2, 3, 4, 5, 6, 7, 8, 9].filter(isSeen)).toEqual(seen)
  },
)
