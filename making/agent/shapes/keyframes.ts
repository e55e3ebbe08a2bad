import { generateId } from '@/common/basics'
import { keyframeValueAt } from '@/common/keyframes'
import type { KeyframeMap, TimelineClip } from '@/common/project'
import { moved } from '../moves/courses'
import type { ShapeAnimation } from './animation'
import { clipShapeSize } from './geometry'
import type { WholeCanvas } from './ground'
import { type MoveProperty, SHAPE_ANIMATION_PROPS } from './tables'

const SIDES: Partial<Record<MoveProperty, 'width' | 'height'>> = { x: 'width', y: 'height' }

/** What new moves make of a shape clip. They name its upper left corner, the clip keeps its middle. */
export function movedShape(
  clip: TimelineClip,
  moves: readonly ShapeAnimation[],
  canvas: WholeCanvas,
  fps: number,
): Pick<TimelineClip, 'courses'> & { keyframes: KeyframeMap } {
  const made = { keyframes: { ...clip.keyframes }, courses: { ...clip.courses } }
  const { w, h } = clipShapeSize(clip)
  const put = (property: MoveProperty) => {
    const side = SIDES[property]
    const size = `shape.${side}`
    /** From the corner to the middle. */
    const offset = (keyframes: KeyframeMap | undefined, time: number) =>
      side ? (keyframeValueAt(keyframes, size, time, side === 'width' ? w : h) - canvas[side]) / 2 : 0
    for (const name of SHAPE_ANIMATION_PROPS[property]) {
      const still = Number(clip.props?.[name] ?? 0)
      const kept = clip.courses?.[name]
      const stored = {
        keys: clip.keyframes?.[name] ?? [],
        at: (time: number) => [
          keyframeValueAt(clip.keyframes, name, time, still) - offset(clip.keyframes, time),
        ],
        courses: kept && [kept],
        along: clip.keyframes?.[size],
      }
      const { keys, courses } = moved(stored, [property], moves, fps, made.keyframes[size])
      made.keyframes[name] = keys.map(({ value: [value = 0], ...key }) => {
        return { ...key, id: generateId('kf'), value: value + offset(made.keyframes, key.time) }
      })
      if (made.keyframes[size]) made.courses[name] = courses[0]!
    }
  }
  const wished = new Set(moves.map(({ property }) => property))
  for (const property of wished) if (!SIDES[property]) put(property)
  // A box that grows keeps its corner: its middle moves along.
  for (const edge of ['x', 'y'] as const) if (wished.has(edge) || wished.has(SIDES[edge]!)) put(edge)
  return made
}
