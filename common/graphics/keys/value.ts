import { countPassing } from '@/common/basics'
import { valuesEqual } from '../model/checks'
import { isHexColor, mixHexColors } from '../model/mixColors'
import type { GraphicKey, GraphicLeaf, GraphicValue } from '../model/types'
import { easedProgress } from './easing'
import { inTimeOrder } from './key'
import { isPathValue, morphPath } from './morph'
import { resolvedKeys } from './roving'
import { pointOnWay, wayBetween } from './spatial'

/** Index of the last key at or before a time, -1 before the first. */
const lastKeyAt = (keys: readonly GraphicKey[], t: number): number =>
  countPassing(keys, (key) => key.t <= t) - 1

function between(keys: readonly GraphicKey[], index: number, t: number): GraphicValue {
  const a = keys[index]!
  const b = keys[index + 1]!
  if (a.outInterp === 'hold') return a.v
  const p = easedProgress(a, b, t)
  // Words jump, colours don't.
  if (isHexColor(a.v) && isHexColor(b.v)) return mixHexColors(a.v, b.v, p)
  if (typeof a.v === 'string' || typeof b.v === 'string') return a.v
  if (typeof a.v === 'number') return typeof b.v === 'number' ? a.v + p * (b.v - a.v) : a.v
  if (isPathValue(a.v)) return isPathValue(b.v) ? morphPath(a.v, b.v, p) : a.v
  if (!Array.isArray(b.v)) return a.v
  const way = wayBetween(keys, index)
  if (way) return pointOnWay(way, p)
  const to = b.v as readonly number[]
  return a.v.map((from, i) => from + p * ((to[i] ?? from) - from))
}

export function propertyValueAt(leaf: GraphicLeaf, t: number): GraphicValue {
  if (leaf.keys.length === 0) return leaf.value
  const keys = resolvedKeys(leaf)
  if (t <= keys[0]!.t) return keys[0]!.v
  const index = lastKeyAt(keys, t)
  return index >= keys.length - 1 ? keys.at(-1)!.v : between(keys, index, t)
}

/** Like `propertyValueAt`, for values that only jump. */
export function steppedValueAt(leaf: GraphicLeaf, t: number): GraphicValue {
  if (leaf.keys.length === 0) return leaf.value
  const keys = inTimeOrder(leaf.keys)
  return keys[Math.max(0, lastKeyAt(keys, t))]!.v
}

export const samplePropertyAt = (leaf: GraphicLeaf, t: number, hold: boolean): GraphicValue =>
  hold ? steppedValueAt(leaf, t) : propertyValueAt(leaf, t)

/** Properties with keys change with time; all others are what they are. */
export const isAnimated = ({ keys }: GraphicLeaf): boolean => keys.length > 0

/** Whether it ever is something else; keys may all say the same. */
export const isChanging = ({ keys }: GraphicLeaf): boolean =>
  keys.some(({ v }) => !valuesEqual(v, keys[0]!.v))
