import { Course } from '@/common/easing'
import type { GraphicLeaf, GraphicValue } from '../model/types'
import { propertyValueAt } from './value'

/** Properties that are multiplied by the time. */
const SPEEDS = new Set(['wigglesPerSecond'])

const courses = new WeakMap<GraphicLeaf, Course>()

/** Like `propertyValueAt`, but of a speed its mean since the start: keyed, it moves nothing that lies behind. */
export function movingValueAt(leaf: GraphicLeaf, t: number): GraphicValue {
  if (leaf.keys.length < 2 || !SPEEDS.has(leaf.matchName)) return propertyValueAt(leaf, t)
  let course = courses.get(leaf)
  if (!course) {
    const times = leaf.keys.map((key) => key.t)
    courses.set(leaf, (course = Course.of((time) => Number(propertyValueAt(leaf, time)) || 0, times)))
  }
  return course.mean(0, t)
}
