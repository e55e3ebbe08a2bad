import type { Size } from '@/common/geometry'
import { shapePropsOf } from '@/common/graphics'
import { isInSpace } from '@/common/layout'
import type { Point } from '@/common/project'
import {
  multiplyMat4,
  projectPointToViewport,
  type SpaceCamera,
  scalingMat4,
  transformVec3,
  type Vec3,
  viewerDistance,
} from '@/common/space'
import type { ActiveClip } from '@/common/timeline'
import type { Scene } from '../../layers/scene'
import { clipLayerStyle, expressionOffsetsOf } from '../../layers/style'
import { MODEL_SHARE, transformMatrix } from '../../space/placement'

export interface SpacePiece {
  clip: ActiveClip
  middle: Vec3
  corners: Vec3[]
}

/** Width, height and depth of what a clip shows, before it is placed. */
function measureOf(clip: ActiveClip, { width, height }: Size): Vec3 {
  const side = Math.min(width, height) * MODEL_SHARE
  if (clip.type === '3dModel') return [side, side, side]
  const shape = clip.type === 'shape' ? shapePropsOf(clip) : null
  return [Number(shape?.width) || width, Number(shape?.height) || height, 0]
}

/** The clips that stand in space, as boxes; a picture is a flat one. */
export const piecesOf = (clips: readonly ActiveClip[], scene: Scene): SpacePiece[] =>
  clips.filter(isInSpace).flatMap((clip) => {
    const { transform } = clipLayerStyle(clip, scene, expressionOffsetsOf(clip, scene))
    const measure = measureOf(clip, scene)
    const stand = transformMatrix(transform, scene)
    if (!stand) return []
    const place = multiplyMat4(stand, scalingMat4(...measure))
    const depths = measure[2] ? [-0.5, 0.5] : [0]
    const corners = depths.flatMap((z) =>
      [-0.5, 0.5].flatMap((y) => [-0.5, 0.5].map((x) => transformVec3(place, [x, y, z]))),
    )
    return [{ clip, middle: transformVec3(place, [0, 0, 0]), corners }]
  })

export function stageOf({ width, height }: Size) {
  const frame = [
    [-1, -1],
    [1, -1],
    [1, 1],
    [-1, 1],
  ].map(([x, y]): Vec3 => [(x! * width) / 2, (y! * height) / 2, 0])
  return { frame, viewer: [0, 0, viewerDistance(width, height)] as Vec3 }
}

export const seenBy =
  ({ viewMatrix, projMatrix }: SpaceCamera, { width, height }: Size) =>
  (point: Vec3): Point =>
    projectPointToViewport(point, viewMatrix, projMatrix, width, height)

/** The line around some points. */
function outlineOf(points: readonly Point[]): Point[] {
  const sorted = points.toSorted((a, b) => a.x - b.x || a.y - b.y)
  const turns = (a: Point, b: Point, c: Point) => (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x)
  const half = (places: readonly Point[]) => {
    const line: Point[] = []
    for (const place of places) {
      while (line.length > 1 && turns(line.at(-2)!, line.at(-1)!, place) <= 0) line.pop()
      line.push(place)
    }
    return line.slice(0, -1)
  }
  return [...half(sorted), ...half(sorted.toReversed())]
}

/** In whole hundreds of pixels: a clip that is being moved must not change its place among the others. */
function sizeOf(outline: readonly Point[]): number {
  const twice = outline.reduce((sum, { x, y }, i) => {
    const next = outline[(i + 1) % outline.length]!
    return sum + x * next.y - next.x * y
  }, 0)
  return Math.round(Math.abs(twice) / 200)
}

/** The small ones over the large ones, so that a hand gets hold of each. */
export const graspable = (pieces: readonly SpacePiece[], seen: (point: Vec3) => Point) =>
  pieces
    .map((piece) => ({ piece, outline: outlineOf(piece.corners.map(seen)) }))
    .sort((a, b) => sizeOf(b.outline) - sizeOf(a.outline))
