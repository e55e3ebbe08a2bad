import { generateId } from '@/common/basics'
import { keyframeValueAt } from '@/common/keyframes'
import { type KeyframeMap, settingOfClip, type TimelineClip } from '@/common/project'
import { moved } from '../moves/courses'
import type { ShapeAnimation } from './animation'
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

const SIDES: Partial<Record<MoveProperty, 'width' | 'height'>> = { x: 'width', y: 'height' }

/** What new moves make of a shape clip. They name its upper left corner, the clip keeps its middle. */
export function movedShape(
  clip: TimelineClip,
  moves: readonly ShapeAnimation[],
  canvas: WholeCanvas,
  fps: number,
): Pick<TimelineClip, 'courses'> & { keyframes: KeyframeMap } {
  const now = { ...clip, keyframes: { ...clip.keyframes }, courses: { ...clip.courses } }
  const put = (property: MoveProperty, side = SIDES[property]) => {
    for (const name of SHAPE_ANIMATION_PROPS[property]) {
      const kept = clip.courses?.[name]
      const stored = {
        keys: clip.keyframes?.[name] ?? [],
        at: (time: number) => [
          side ? numberAt(clip, canvas, property, time) : keyframeValueAt(clip.keyframes, name, time),
        ],
        courses: kept && [kept],
        along: clip.keyframes?.[`shape.${side}`],
      }
      const along = now.keyframes[`shape.${side}`]
      const { keys, courses } = moved(stored, [property], moves, fps, along)
      if (along) now.courses[name] = courses[0]!
      now.keyframes[name] = keys.map(({ value: [value = 0], ...key }) => {
        const toMiddle = side ? (numberAt(now, canvas, side, key.time) - canvas[side]) / 2 : 0
        return { ...key, id: generateId('kf'), value: value + toMiddle }
      })
    }
  }
  const wished = new Set(moves.map(({ property }) => property))
  for (const property of wished) if (!SIDES[property]) put(property)
  // A box that grows keeps its corner: its middle moves along.
  for (const edge of ['x', 'y'] as const) if (wished.has(edge) || wished.has(SIDES[edge]!)) put(edge)
  return { keyframes: now.keyframes, courses: now.courses }
}
