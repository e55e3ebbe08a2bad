import { getOrMake } from '@/common/basics'
import { Course } from '@/common/easing'
import type { GraphicLeaf, GraphicValue } from '../model/types'
import { propertyValueAt } from './value'

/** Properties that are multiplied by the time. */
const SPEEDS = new Set(['wigglesPerSecond'])

const courses = new WeakMap<GraphicLeaf, Course>()

/** Like `propertyValueAt`, but of a speed its mean since the start: keyed, it moves nothing that lies behind. */
export function movingValueAt(leaf: GraphicLeaf, t: number): GraphicValue {
  if (leaf.keys.length < 2 || !SPEEDS.has(leaf.matchName)) return propertyValueAt(leaf, t)
  const valueAt = (time: number) => Number(propertyValueAt(leaf, time)) || 0
  const times = () => leaf.keys.map((key) => key.t)
  return getOrMake(courses, leaf, () => Course.of(valueAt, times())).mean(0, t)
}
