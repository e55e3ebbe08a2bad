import { isNumber } from '@/common/basics'
import { snapTicksToFrame } from '@/common/time'
import { findKeyIndexAt, makeKey, sortKeysByTime } from '../keys/key'
import { editWithRovingTimes } from '../keys/roving'
import { isFilledText, isNumberList, isPathLike, valuesEqual } from '../model/checks'
import { leavesOf } from '../model/tree'
import type {
  FrameRate,
  GraphicCompBody,
  GraphicDocument,
  GraphicKey,
  GraphicLeaf,
  GraphicValue,
} from '../model/types'
import type { GraphicView } from './registry'

/** Whether a value may take the place of another one: same kind, same number of parts, nothing infinite. */
export function isCompatibleValue(current: GraphicValue, candidate: unknown): candidate is GraphicValue {
  if (typeof current === 'number') return isNumber(candidate)
  if (typeof current === 'string') return typeof candidate === 'string'
  if (Array.isArray(current)) return isNumberList(candidate, current.length)
  return isPathLike(candidate)
}

export const isOptionalFiniteNumber = (value: unknown): value is number | undefined =>
  value === undefined || isNumber(value)

export const viewTime = (view: GraphicView | null | undefined): number => view?.time ?? 0

/** When a command acts: at the time it is given, else at the playhead, always on a frame. */
export const commandTick = (
  { fps }: Pick<GraphicCompBody, 'fps'>,
  t: number | null | undefined,
  view?: GraphicView | null,
): number => snapTicksToFrame(t ?? viewTime(view), fps)

/** Whether a key that is about to be written may carry an id of the caller's choice. */
export function keyIdUsable(
  doc: GraphicDocument,
  { keys }: Pick<GraphicLeaf, 'keys'>,
  keyId: unknown,
  tick: number,
  fps?: FrameRate,
): boolean {
  if (keyId === undefined) return true
  if (!isFilledText(keyId)) return false
  if (keys[findKeyIndexAt(keys, tick, fps)]?.id === keyId) return true
  const isTaken = (leaf: GraphicLeaf) => leaf.keys.some(({ id }) => id === keyId)
  return !doc.items.some(({ comp }) => comp.layers.some(({ root }) => leavesOf(root).some(isTaken)))
}

export const setStaticValue = (leaf: GraphicLeaf, value: GraphicValue): GraphicLeaf =>
  valuesEqual(leaf.value, value) ? leaf : { ...leaf, value }

/** Puts a value where it belongs: into the key at a time or a new one, or for good where there are no keys. */
export function setValueAtTime(
  leaf: GraphicLeaf,
  value: GraphicValue,
  tick: number,
  keyId?: string,
  fps?: FrameRate,
): GraphicLeaf {
  if (leaf.keys.length === 0) return setStaticValue(leaf, value)
  return editWithRovingTimes(leaf, (still) => {
    const index = findKeyIndexAt(still.keys, tick, fps)
    const key = still.keys[index]
    if (!key) {
      // Keys lie between frames after a stretch or at another rate: those of this frame become the one that is set.
      const isNear = ({ t }: GraphicKey) => fps !== undefined && snapTicksToFrame(t, fps) === tick
      const near = still.keys.find(isNear)
      const next = near ? { ...near, t: tick, v: value } : makeKey(tick, value, keyId)
      return { ...still, keys: sortKeysByTime([...still.keys.filter((other) => !isNear(other)), next]) }
    }
    return valuesEqual(key.v, value)
      ? still
      : { ...still, keys: still.keys.with(index, { ...key, v: value }) }
  })
}
