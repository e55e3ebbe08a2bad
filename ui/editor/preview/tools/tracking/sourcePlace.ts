import { isInClipRect } from '@/common/frame'
import type { Size } from '@/common/geometry'
import {
  backThroughMatrix,
  clipAtTime,
  pictureAt,
  pictureInClip,
  pictureTimeOf,
  throughMatrix,
} from '@/common/layout'
import type { PointTrack } from '@/common/motion'
import type { Point } from '@/common/project'
import { type ActiveClip, frameIndexAt } from '@/common/timeline'
import { withoutLimit } from '@/ui/render/expressions'
import type { Scene } from '../../layers/scene'
import { expressionOffsetsOf } from '../../layers/style'

/** What is seen at a time of the timeline. */
export type SceneAt = (time: number) => Scene

/** Seconds of the medium at which the picture lies that a clip shows at a time of the timeline. */
export const sourceTimeAt = (clip: ActiveClip, time: number) => pictureTimeOf(clipAtTime(clip, time))

const share = ({ x, y }: Point): Point => ({ x: x / 100, y: y / 100 })

/** Where a place of a film's picture lies in the clip's own frame at a time; from its middle. */
export function placeInFrame(clip: ActiveClip, time: number, place: Point, canvas: Size): Point {
  const picture = pictureInClip(clipAtTime(clip, time), canvas)
  return picture ? throughMatrix(picture.matrix, share(place)) : { x: 0, y: 0 }
}

function pictureSeenAt(clip: ActiveClip, time: number, sceneAt: SceneAt) {
  const [scene, now] = [sceneAt(time), clipAtTime(clip, time)]
  return pictureAt(now, scene, { offsets: expressionOffsetsOf(now, scene) })
}

/** Where on the canvas a place of a film's picture is seen at a time, from the canvas's middle. */
export function placeOnCanvas(clip: ActiveClip, time: number, place: Point, sceneAt: SceneAt): Point {
  const picture = withoutLimit(() => pictureSeenAt(clip, time, sceneAt))
  if (!picture) throw new Error('Die Stelle lässt sich in diesem Clip nicht berechnen.')
  return throughMatrix(picture.matrix, share(place))
}

/**
 * A clip's picture as the canvas shows it, both ways: percent of the picture, and pixels from the canvas's middle.
 * Nothing for a picture without any extent.
 */
export function pictureSpace(clip: ActiveClip, time: number, sceneAt: SceneAt) {
  const picture = pictureSeenAt(clip, time, sceneAt)
  const back = picture && backThroughMatrix(picture.matrix)
  if (!back) return null
  const toCanvas = (place: Point) => throughMatrix(picture.matrix, share(place))
  const [left, right] = [toCanvas({ x: 0, y: 50 }), toCanvas({ x: 100, y: 50 })]
  const { x0, y0, x1, y1 } = picture.seen
  return {
    /** Canvas pixels over the picture's width. */
    width: Math.hypot(right.x - left.x, right.y - left.y),
    toCanvas,
    toPicture(point: Point): Point {
      const { x, y } = back(point)
      return { x: 100 * x, y: 100 * y }
    },
    /** Whether a place, in percent, is in the part that is drawn. */
    isSeen: ({ x, y }: Point) => x >= 100 * x0 && x <= 100 * x1 && y >= 100 * y0 && y <= 100 * y1,
  }
}

/** Which place of the picture is seen at a point of the canvas, in percent of the picture. */
export function placeInPicture(clip: ActiveClip, time: number, point: Point, sceneAt: SceneAt): Point | null {
  const scene = sceneAt(time)
  const onFrame = { x: point.x + scene.width / 2, y: point.y + scene.height / 2 }
  if (!isInClipRect(clip.props, onFrame, scene)) return null
  const space = pictureSpace(clip, time, sceneAt)
  const place = space?.toPicture(point)
  return place && space!.isSeen(place) ? place : null
}

/** Where a track has its place in the picture that is shown at a time of the source. */
export function placeOfTrack({ fps, start, places }: PointTrack, sourceTime: number): Point {
  const index = frameIndexAt(sourceTime - start, fps)
  return places[Math.min(places.length - 1, Math.max(0, index))]!
}
