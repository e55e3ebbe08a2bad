import { keptFor, sum } from '@/common/basics'
import type { GraphicKey, GraphicLeaf, GraphicValue } from '../model/types'
import { inTimeOrder, sortKeysByTime } from './key'
import { isPathValue } from './morph'
import { pointOnWay, wayBetween } from './spatial'

const PASSES = 8
const WAY_STEPS = 64

/** Ends, texts and held values keep their time whatever the flag says. */
const isRoving = (keys: readonly GraphicKey[], index: number) => {
  const key = keys[index]!
  return (
    key.roving === true &&
    index > 0 &&
    index < keys.length - 1 &&
    typeof key.v !== 'string' &&
    key.outInterp !== 'hold' &&
    keys[index - 1]!.outInterp !== 'hold'
  )
}

function flatNumbers(value: GraphicValue): readonly number[] {
  if (typeof value === 'number') return [value]
  if (isPathValue(value)) return [value.vertices, value.inTangents, value.outTangents].flat(2)
  return Array.isArray(value) ? value : []
}

function distance(a: readonly number[], b: readonly number[]): number {
  if (a.length !== b.length) return 0
  return Math.hypot(...a.map((value, i) => b[i]! - value))
}

function segmentLength(keys: readonly GraphicKey[], index: number): number {
  const way = wayBetween(keys, index)
  if (!way) return distance(flatNumbers(keys[index]!.v), flatNumbers(keys[index + 1]!.v))
  let length = 0
  let last: readonly number[] = way.from
  for (let step = 1; step <= WAY_STEPS; step++) {
    const point = pointOnWay(way, step / WAY_STEPS)
    length += distance(last, point)
    last = point
  }
  return length
}

/** Runs of roving keys, each given by its fixed neighbours. */
function* rovingRuns(roving: readonly boolean[]): Generator<[before: number, after: number]> {
  for (let index = 1; index < roving.length; index++) {
    if (!roving[index]) continue
    let after = index + 1
    while (roving[after]) after++
    yield [index - 1, after]
    index = after
  }
}

/** Puts each roving key where the way up to it says; gives whether one of them moved. */
function spread(keys: GraphicKey[], roving: readonly boolean[]): boolean {
  let moved = false
  for (const [before, after] of rovingRuns(roving)) {
    const lengths: number[] = []
    for (let index = before; index < after; index++) lengths.push(segmentLength(keys, index))
    const total = sum(lengths)
    const isMeasured = Number.isFinite(total) && total > 0
    const start = keys[before]!.t
    const span = keys[after]!.t - start
    let done = 0
    for (let index = before + 1; index < after; index++) {
      done += lengths[index - before - 1]!
      const share = isMeasured ? done / total : (index - before) / lengths.length
      const t = start + Math.round(span * share)
      if (t === keys[index]!.t) continue
      keys[index] = { ...keys[index]!, t }
      moved = true
    }
  }
  return moved
}

function resolve(keys: readonly GraphicKey[]): readonly GraphicKey[] {
  const sorted = inTimeOrder(keys)
  if (!sorted.some((key) => key.roving)) return sorted
  const roving = sorted.map((_, index) => isRoving(sorted, index))
  if (!roving.includes(true)) return sorted
  const placed = sorted.map(
    (key, index): GraphicKey => (roving[index] ? { ...key, inInterp: 'linear', outInterp: 'linear' } : key),
  )
  // New times bend automatic tangents anew, which changes the lengths again.
  for (let pass = 0; pass < PASSES && spread(placed, roving); pass++);
  return placed
}

type WithKeys = Pick<GraphicLeaf, 'keys'>

const resolved = keptFor(resolve)

/** The keys in time order, the roving ones where they really lie. */
export const resolvedKeys = ({ keys }: WithKeys): readonly GraphicKey[] => resolved(keys)

export const keysForEditing = (leaf: WithKeys, raw: boolean): readonly GraphicKey[] =>
  raw ? inTimeOrder(leaf.keys) : resolvedKeys(leaf)

const resolvedKeyTimes = (leaf: WithKeys): Map<string, number> =>
  new Map(resolvedKeys(leaf).map(({ id, t }) => [id, t]))

/** For each key that really roves, the ids of the fixed keys around it. */
export function rovingKeySpans({ keys }: WithKeys): Map<string, [before: string, after: string]> {
  const sorted = inTimeOrder(keys)
  const spans = new Map<string, [string, string]>()
  for (const [before, after] of rovingRuns(sorted.map((_, index) => isRoving(sorted, index)))) {
    for (let index = before + 1; index < after; index++)
      spans.set(sorted[index]!.id, [sorted[before]!.id, sorted[after]!.id])
  }
  return spans
}

/** The property with its roving keys stored where they lie; the very same one when none moves. */
export function withResolvedRovingTimes(leaf: GraphicLeaf): GraphicLeaf {
  if (!leaf.keys.some((key) => key.roving)) return leaf
  const times = resolvedKeyTimes(leaf)
  const isMoved = (key: GraphicKey) => key.roving === true && times.get(key.id) !== key.t
  if (!leaf.keys.some(isMoved)) return leaf
  const keys = leaf.keys.map((key) => (isMoved(key) ? { ...key, t: times.get(key.id)! } : key))
  return { ...leaf, keys: sortKeysByTime(keys) }
}

/** Edits a property whose roving keys stand still for it; an edit that does nothing leaves them as they were. */
export function editWithRovingTimes(
  leaf: GraphicLeaf,
  change: (leaf: GraphicLeaf) => GraphicLeaf,
): GraphicLeaf {
  const still = withResolvedRovingTimes(leaf)
  const next = change(still)
  return next === still ? leaf : next
}
