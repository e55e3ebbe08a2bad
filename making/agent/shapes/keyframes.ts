import { generateId } from '@/common/basics'
import { keyframeValueAt } from '@/common/keyframes'
import { type Keyframe, type KeyframeMap, settingOfClip, type TimelineClip } from '@/common/project'
import { movesIn } from '../moves/course'
import { coursesOf, moved, type Stored, withMoves } from '../moves/courses'
import { CLIP_MOVES, type ShapeAnimation } from './animation'
import { clipShapeSize } from './geometry'
import type { WholeCanvas } from './ground'
import { type MoveProperty, SHAPE_ANIMATION_PROPS } from './tables'

/** Where a shape clip lies, unrounded: as it stands, or where its keyframes have it at a time since its start. */
export function placeOf(clip: TimelineClip, canvas: WholeCanvas, time?: number) {
  const at = (key: string, value: number) =>
    time === undefined ? value : keyframeValueAt(clip.keyframes, key, time, value)
  const size = clipShapeSize(clip)
  const [w, h] = [at('shape.width', size.w), at('shape.height', size.h)]
  const { posX = 0, posY = 0 } = clip.props ?? {}
  return {
    x: at('posX', posX) + canvas.width / 2 - w / 2,
    y: at('posY', posY) + canvas.height / 2 - h / 2,
    w,
    h,
  }
}

/** What moves of a shape clip, as it is at a time since its start. */
export function numberAt(clip: TimelineClip, canvas: WholeCanvas, property: MoveProperty, time: number) {
  const { x, y, w: width, h: height } = placeOf(clip, canvas, time)
  const places: Partial<Record<MoveProperty, number>> = { x, y, width, height }
  const [name = property] = SHAPE_ANIMATION_PROPS[property]
  return places[property] ?? keyframeValueAt(clip.keyframes, name, time, Number(settingOfClip(clip, name)))
}

const SIDES = { x: 'width', y: 'height' } as const

/** The upper left corner of a shape clip, which keeps its middle. */
const cornerOf = (clip: TimelineClip, canvas: WholeCanvas, edge: keyof typeof SIDES): Stored => ({
  keys: clip.keyframes?.[SHAPE_ANIMATION_PROPS[edge][0]] ?? [],
  at: (time) => [numberAt(clip, canvas, edge, time)],
  along: clip.keyframes?.[SHAPE_ANIMATION_PROPS[SIDES[edge]][0]],
})

/** What moves of a shape clip, in the words in which it is asked for. */
export const movesOfShape = (clip: TimelineClip, canvas: WholeCanvas) =>
  CLIP_MOVES.flatMap((property) => {
    const keys = (clip.keyframes?.[SHAPE_ANIMATION_PROPS[property][0]!] ?? []) as Keyframe<number>[]
    const isCorner = keys.length > 0 && (property === 'x' || property === 'y')
    return movesIn(property, isCorner ? coursesOf(cornerOf(clip, canvas, property))[0]!.keys : keys)
  })

/** What new moves make of a shape clip. */
export function movedShape(
  clip: TimelineClip,
  moves: readonly ShapeAnimation[],
  canvas: WholeCanvas,
  fps: number,
): KeyframeMap {
  const now = { ...clip, keyframes: { ...clip.keyframes } }
  const wished = new Set(moves.map(({ property }) => property))
  for (const property of wished)
    if (!(property in SIDES))
      for (const name of SHAPE_ANIMATION_PROPS[property]) {
        const own = moves.filter((move) => move.property === property)
        now.keyframes[name] = withMoves((clip.keyframes?.[name] ?? []) as Keyframe<number>[], own, fps)
      }
  for (const edge of ['x', 'y'] as const) {
    const side = SIDES[edge]
    // A box that grows keeps its corner: its middle moves along.
    if (!wished.has(edge) && !wished.has(side)) continue
    const [[name], [size]] = [SHAPE_ANIMATION_PROPS[edge], SHAPE_ANIMATION_PROPS[side]]
    now.keyframes[name] = moved(cornerOf(clip, canvas, edge), [edge], moves, fps, now.keyframes[size]).map(
      ({ value: [corner = 0], ...key }) => {
        const toMiddle = (numberAt(now, canvas, side, key.time) - canvas[side]) / 2
        return { ...key, id: generateId('kf'), value: corner + toMiddle }
      },
    )
  }
  return now.keyframes
}
