import { generateId } from '@/common/basics'
import type { Keyframe, KeyframeMap } from '@/common/project'
import { withMove, withoutLastMove } from '../moves/course'
import type { ShapeAnimation } from './animation'
import { lerpAt } from './lerp'
import { SHAPE_ANIMATION_PROPS } from './tables'

/** Where a shape lies and how large it is while nothing moves it, on a canvas of a size. */
interface StillBox {
  x: number
  y: number
  w: number
  h: number
}

const AXES = [
  { corner: 'x', size: 'w', position: 'posX', sizeKey: 'shape.width', side: 'width' },
  { corner: 'y', size: 'h', position: 'posY', sizeKey: 'shape.height', side: 'height' },
] as const

/** All that is keyed on a shape clip are numbers. */
type Key = Keyframe<number>

/** New keyframes take the place of those on their frames. */
function merged(old: readonly Key[], added: readonly Key[], fps: number): Key[] {
  const kept = old.filter(({ time }) => !added.some((key) => Math.abs(key.time - time) <= 0.5 / fps))
  return [...kept, ...added].sort((a, b) => a.time - b.time)
}

/**
 * The keyframes of a shape clip with new moves in them. Moves say where the top left corner goes, clips keep where
 * the centre is: so the position also has a key wherever the size has one.
 */
export function movedKeyframes(
  old: KeyframeMap,
  moves: readonly ShapeAnimation[],
  still: StillBox,
  canvas: { width: number; height: number },
  fps: number,
): KeyframeMap {
  const map: Record<string, Key[]> = {}
  for (const [name, list] of Object.entries(old)) map[name] = [...(list as Key[])]
  const corners = AXES.map(({ position, sizeKey, size, side }) => {
    const sizes = map[sizeKey] ?? []
    const offset = (time: number) => lerpAt(sizes, time, still[size]) / 2 - canvas[side] / 2
    return (map[position] ?? []).map((key) => ({ ...key, value: key.value - offset(key.time) }))
  })
  const known = new Set(Object.values(old).flatMap((keys) => keys.map(({ id }) => id)))
  for (const move of moves) {
    const axis = AXES.findIndex(({ corner }) => corner === move.property)
    const isLast = moves.findLast(({ property }) => property === move.property) === move
    const moved = (keys: Key[] = []) => {
      const isAnew = isLast && move.property !== 'rotation' && known.has(keys.at(-1)?.id ?? '')
      return withMove(isAnew ? withoutLastMove(keys, move.to, move.start, move.from) : keys, move, fps)
    }
    if (axis >= 0) corners[axis] = moved(corners[axis])
    else for (const name of SHAPE_ANIMATION_PROPS[move.property]) map[name] = moved(map[name])
  }
  AXES.forEach(({ corner, size, position, sizeKey, side }, axis) => {
    const places = corners[axis]!
    const sizes = map[sizeKey] ?? []
    const times = merged(sizes, places, fps)
    if (times.length === 0) return
    map[position] = times.map(({ id, time, easing }) => ({
      id: places.some((key) => key.id === id) ? id : generateId('kf'),
      time,
      easing: easing ?? 'linear',
      value: lerpAt(places, time, still[corner]) + lerpAt(sizes, time, still[size]) / 2 - canvas[side] / 2,
    }))
  })
  return map
}
