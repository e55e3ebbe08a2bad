import { fitInto } from '@/common/geometry'
import { blendsFrames, fitOf, partShift, placementOf } from '@/common/layout'
import { correctionAt, type PointTrack } from '@/common/motion'
import type { Point } from '@/common/project'
import {
  type ActiveClip,
  clipFrameTime,
  frameIndexAt,
  mediaFrameRate,
  mediumTime,
  timeRemapAt,
} from '@/common/timeline'

interface Size {
  width: number
  height: number
}

/** Seconds of the medium at which the picture lies that a clip shows at a time of the timeline. */
export function sourceTimeAt(clip: ActiveClip, time: number) {
  const shown = clipFrameTime(clip, timeRemapAt(clip.timeRemap, time - clip.start), clip.mediaItem)
  return mediumTime(clip, shown, mediaFrameRate(clip.mediaItem))
}

const turned = ({ x, y }: Point, degrees: number): Point => {
  const angle = (degrees * Math.PI) / 180
  return { x: x * Math.cos(angle) - y * Math.sin(angle), y: x * Math.sin(angle) + y * Math.cos(angle) }
}

const drawnSize = (clip: ActiveClip, canvas: Size) =>
  fitInto(
    { width: clip.mediaItem?.width || canvas.width, height: clip.mediaItem?.height || canvas.height },
    canvas,
    fitOf(clip),
  )

/** Where a place of a film's picture lies in the clip's own frame at a time; from its middle. */
export function placeInFrame(clip: ActiveClip, time: number, place: Point, canvas: Size): Point {
  const drawn = drawnSize(clip, canvas)
  let at = { x: (place.x / 100 - 0.5) * drawn.width, y: (place.y / 100 - 0.5) * drawn.height }
  const { stabilization } = clip
  if (stabilization?.status === 'applied') {
    const move = correctionAt(stabilization, sourceTimeAt(clip, time), blendsFrames(clip))
    const scale = drawn.width / (stabilization.width || drawn.width)
    const zoom = 1 / (stabilization.cropRect?.width || 1)
    const { x, y } = turned(at, move?.rotation ?? 0)
    const grown = move?.scaleX ?? 1
    at = {
      x: zoom * (x * grown + (move?.translateX ?? 0) * scale),
      y: zoom * (y * grown + (move?.translateY ?? 0) * scale),
    }
  }
  const shift = partShift(clip, drawn, canvas)
  return { x: at.x + shift.x, y: at.y + shift.y }
}

/** Where on the canvas a place of a film's picture is seen at a time; from the canvas's middle. */
export function placeOnCanvas(clip: ActiveClip, time: number, place: Point, canvas: Size): Point {
  const at = placeInFrame(clip, time, place, canvas)
  const moment = { ...clip, timelineClipTime: time - clip.start }
  const { posX, posY, scale, rotation } = placementOf(moment)
  const { x, y } = turned(at, rotation)
  const flip = { x: clip.props?.flipH ? -1 : 1, y: clip.props?.flipV ? -1 : 1 }
  return { x: posX + (flip.x * x * scale) / 100, y: posY + (flip.y * y * scale) / 100 }
}

/**
 * A clip's picture as the canvas shows it, both ways: percent of the picture, and pixels from the canvas's middle.
 * Nothing for a picture without any extent.
 */
export function pictureSpace(clip: ActiveClip, time: number, canvas: Size) {
  // All that lies between is a turn, a growth and a shift, so three places tell it.
  const at = (x: number, y: number) => placeOnCanvas(clip, time, { x, y }, canvas)
  const [origin, right, down] = [at(0, 0), at(100, 0), at(0, 100)]
  const [a, b] = [right.x - origin.x, right.y - origin.y]
  const [c, d] = [down.x - origin.x, down.y - origin.y]
  const area = a * d - b * c
  if (Math.abs(area) < 1e-6) return null
  return {
    /** Canvas pixels over the picture's width. */
    width: Math.hypot(a, b),
    toCanvas: ({ x, y }: Point): Point => ({
      x: origin.x + (a * x + c * y) / 100,
      y: origin.y + (b * x + d * y) / 100,
    }),
    toPicture(point: Point): Point {
      const [px, py] = [point.x - origin.x, point.y - origin.y]
      return { x: (100 * (px * d - py * c)) / area, y: (100 * (py * a - px * b)) / area }
    },
  }
}

export const isInPicture = ({ x, y }: Point) => [x, y].every((share) => share >= 0 && share <= 100)

/** Which place of the picture is seen at a point of the canvas, in percent of the picture. */
export function placeInPicture(clip: ActiveClip, time: number, point: Point, canvas: Size): Point | null {
  const place = pictureSpace(clip, time, canvas)?.toPicture(point)
  return place && isInPicture(place) ? place : null
}

/** Where a track has its place in the picture that is shown at a time of the source. */
export function placeOfTrack({ fps, start, places }: PointTrack, sourceTime: number): Point {
  const index = frameIndexAt(sourceTime - start, fps)
  return places[Math.min(places.length - 1, Math.max(0, index))]!
}
