import { clamp01 } from '@/common/basics'
import { type Bounds, clipCropInsets, type Insets, type Size } from '@/common/geometry'
import { propsAt } from '@/common/keyframes'
import type { MediaItem, Point, TimelineClip } from '@/common/project'
import {
  IDENTITY,
  invertMatrix4,
  type Mat4,
  multiplyMat4,
  scalingMat4,
  translationMat4,
} from '@/common/space'
import { type ActiveClip, blendsFrames, parentIdOf, shownFrameTime } from '@/common/timeline'
import { layOut, type PassingMoves } from './layOut'
import { type FittedPicture, fittedPicture, wholePictureOf } from './picture'
import { pictureTimeOf } from './property'
import { newShapeOf, reframeStyle } from './reframe'
import type { LayoutScene } from './scene'
import { steadyingOf, steadyMove } from './steady'
import { matrixOf } from './steps'
import { matrixOfText } from './transformMatrix'

export function clipAtTime(clip: ActiveClip, time: number): ActiveClip {
  const timelineClipTime = time - clip.start
  const clipTime = shownFrameTime(clip, timelineClipTime, clip.mediaItem)
  return { ...clip, props: propsAt(clip, timelineClipTime), timelineClipTime, clipTime }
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

/** What is left of a steadied or newly framed picture, which would else show more than it did: sides in percent of the frame. */
function cutOf(
  clip: ActiveClip,
  frame: Size,
  drawn: Size,
  reframed: ReturnType<typeof reframeStyle>,
): Insets {
  const size = reframed?.size ?? (steadyingOf(clip) ? drawn : frame)
  const edge = (own: number, whole: number) => Math.max(0, (50 * (whole - own)) / whole)
  const [down, across] = [edge(size.height, frame.height), edge(size.width, frame.width)]
  return [down, across, down, across]
}

/** How a picture that lies in its frame is steadied and framed anew there. */
function moveInside(
  clip: ActiveClip,
  frame: Size,
  drawn: FittedPicture,
  reframed: ReturnType<typeof reframeStyle>,
): Mat4 | null {
  const record = steadyingOf(clip)
  const isBlended = blendsFrames(clip)
  const scale = drawn.width / (record?.width || drawn.width)
  const move = record ? steadyMove(record, pictureTimeOf(clip, isBlended), scale, isBlended) : ''
  const steps = [
    matrixOfText(reframed?.transform ?? '', frame),
    translationMat4(drawn.x, drawn.y, 0),
    matrixOfText(move, frame),
    translationMat4(-drawn.x, -drawn.y, 0),
  ]
  return steps.reduce<Mat4 | null>((matrix, step) => matrix && step && multiplyMat4(matrix, step), IDENTITY)
}

/** From a place in a clip's own frame to where it was before the picture was steadied or framed anew; null where it isn't. */
export function beforeMoveInside(clip: ActiveClip, frame: Size): Mat4 | null {
  if (!steadyingOf(clip) && !newShapeOf(clip)) return null
  const drawn = fittedPicture(clip, mediumOf(clip, frame), frame)
  const move = moveInside(clip, frame, drawn, reframeStyle(clip, frame, drawn))
  return move && invertMatrix4(move)
}

/** Where a clip's picture lies in the clip's own frame, before the clip itself is placed. */
export function pictureInClip(clip: ActiveClip, frame: Size): (PicturePlace & { cut: Insets }) | null {
  const medium = mediumOf(clip, frame)
  const drawn = fittedPicture(clip, medium, frame)
  const reframed = reframeStyle(clip, frame, drawn)
  const move = moveInside(clip, frame, drawn, reframed)
  if (!move) return null
  const fitted = multiplyMat4(
    translationMat4(drawn.x - drawn.width / 2, drawn.y - drawn.height / 2, 0),
    scalingMat4(drawn.width, drawn.height, 1),
  )
  const matrix = multiplyMat4(move, fitted)
  const back = backThroughMatrix(matrix)
  if (!back) return null

  const cut = cutOf(clip, frame, drawn, reframed)
  const crop = clipCropInsets(clip.props ?? {}, wholePictureOf(clip, medium), frame)
  const [top, right, bottom, left] = cut.map((side, i) => Math.max(side, crop?.[i] ?? 0) / 100) as Insets
  const place = (x: number, y: number) => back({ x: (x - 0.5) * frame.width, y: (y - 0.5) * frame.height })
  const [first, last] = [place(left, top), place(1 - right, 1 - bottom)]
  const seen = {
    x0: clamp01(Math.min(first.x, last.x)),
    y0: clamp01(Math.min(first.y, last.y)),
    x1: clamp01(Math.max(first.x, last.x)),
    y1: clamp01(Math.max(first.y, last.y)),
  }
  return { matrix, seen, cut }
}

/** Where a clip's picture is seen at its present time; null where numbers can't say it. */
export function pictureAt(clip: ActiveClip, scene: LayoutScene, moves?: PassingMoves): PicturePlace | null {
  // Nobody but a page can tell what code adds.
  if (!moves?.offsets && Object.keys(clip.props?.expressions ?? {}).length > 0) return null
  const place = matrixOf(layOut(clip, scene, moves).steps, scene)
  const picture = place && pictureInClip(clip, scene)
  return picture && { ...picture, matrix: multiplyMat4(place, picture.matrix) }
}

/**
 * The same for a clip as it is saved, at a time of its timeline and by itself; null where other clips lead it or code
 * moves it.
 */
export function savedPictureAt(
  clip: TimelineClip,
  mediaItem: MediaItem | null | undefined,
  frame: Size,
  time = clip.start,
): PicturePlace | null {
  if (parentIdOf(clip)) return null
  const alone = { ...clip, mediaItem: mediaItem ?? undefined, trackGauge: 100 } as ActiveClip
  const { width, height } = frame
  return pictureAt(clipAtTime(alone, time), { width, height, time, fps: 30, clips: [], tracks: [] })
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
