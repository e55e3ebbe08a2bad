import { type Bounds, clipCropInsets, type Size } from '@/common/geometry'
import type { Point } from '@/common/project'
import {
  IDENTITY,
  invertMatrix4,
  type Mat4,
  multiplyMat4,
  scalingMat4,
  translationMat4,
} from '@/common/space'
import { type ActiveClip, clipFrameTime, timeRemapAt } from '@/common/timeline'
import { type LayoutScene, layOut, type PassingMoves } from './layOut'
import { fittedPicture } from './picture'
import { pictureTimeOf } from './property'
import { reframeStyle } from './reframe'
import { blendsFrames, steadyingOf, steadyMove } from './steady'
import { matrixOf } from './steps'
import { matrixOfText } from './transformMatrix'

/** A clip as it is at another time of its timeline. */
export function clipAtTime(clip: ActiveClip, time: number): ActiveClip {
  const timelineClipTime = time - clip.start
  const clipTime = clipFrameTime(clip, timeRemapAt(clip.timeRemap, timelineClipTime), clip.mediaItem)
  return { ...clip, timelineClipTime, clipTime }
}

export interface PicturePlace {
  /** From shares of the picture, 0 to 1 from its upper left corner, to pixels of the frame from its middle. */
  matrix: Mat4
  /** The part of the picture that is drawn, in such shares. */
  seen: Bounds
}

const mediumOf = ({ mediaItem }: ActiveClip, frame: Size): Size => ({
  width: mediaItem?.width || frame.width,
  height: mediaItem?.height || frame.height,
})

/** Where a clip's picture lies in the clip's own frame, before the clip itself is placed. */
export function pictureInClip(clip: ActiveClip, frame: Size): PicturePlace | null {
  const drawn = fittedPicture(clip, mediumOf(clip, frame), frame)
  const record = steadyingOf(clip)
  const move = record
    ? steadyMove(record, pictureTimeOf(clip), drawn.width / (record.width || drawn.width), blendsFrames(clip))
    : ''
  const reframed = reframeStyle(clip, frame, drawn)
  const steps = [
    matrixOfText(reframed?.transform ?? '', frame),
    translationMat4(drawn.x, drawn.y, 0),
    matrixOfText(move, frame),
    scalingMat4(drawn.width, drawn.height, 1),
    translationMat4(-0.5, -0.5, 0),
  ]
  let matrix = IDENTITY
  for (const step of steps) {
    if (!step) return null
    matrix = multiplyMat4(matrix, step)
  }

  const uncropped = clip.props?.fitMode === 'cover' ? null : mediumOf(clip, frame)
  const insets = clipCropInsets(clip.props ?? {}, uncropped, frame) ?? [0, 0, 0, 0]
  const [top, right, bottom, left] = insets.map((side) => side / 100) as [number, number, number, number]
  const share = (at: number, frameSide: number, side: number, middle: number) =>
    Math.min(1, Math.max(0, ((at - 0.5) * frameSide - middle) / side + 0.5))
  const across = (at: number) => share(at, frame.width, drawn.width, drawn.x)
  const down = (at: number) => share(at, frame.height, drawn.height, drawn.y)
  return { matrix, seen: { x0: across(left), y0: down(top), x1: across(1 - right), y1: down(1 - bottom) } }
}

/** Where a clip's picture is seen at its present time; null where numbers can't say it. */
export function pictureAt(clip: ActiveClip, scene: LayoutScene, moves?: PassingMoves): PicturePlace | null {
  // Nobody but a page can tell what code adds.
  if (!moves?.offsets && Object.keys(clip.props?.expressions ?? {}).length > 0) return null
  const place = matrixOf(layOut(clip, scene, moves).steps, scene)
  const picture = place && pictureInClip(clip, scene)
  return picture && { ...picture, matrix: multiplyMat4(place, picture.matrix) }
}

/** Where a matrix leads a place of its plane, also when it tilts that. */
export function throughMatrix(matrix: Mat4, { x, y }: Point): Point {
  const [across, down, , away] = [0, 1, 2, 3].map(
    (row) => matrix[row]! * x + matrix[row + 4]! * y + matrix[row + 12]!,
  ) as [number, number, number, number]
  return { x: across / away, y: down / away }
}

/** The same way back; null for a plane that is seen from its side. */
export function backThroughMatrix(matrix: Mat4): ((place: Point) => Point) | null {
  // Only the plane itself counts, whatever its depth.
  const flat = [...matrix.slice(0, 2), 0, matrix[3]!, ...matrix.slice(4, 6), 0, matrix[7]!]
  const plane = [...flat, 0, 0, 1, 0, ...matrix.slice(12, 14), 0, matrix[15]!]
  const inverse = invertMatrix4(plane)
  return inverse === IDENTITY ? null : (place) => throughMatrix(inverse, place)
}
