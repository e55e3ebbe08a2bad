import { isNumber, isRecord } from '@/common/basics'
import { snapTicksToFrame } from '@/common/time'
import { easedBetween, easingBetween, makeKey } from '../keys/key'
import { editWithRovingTimes, withResolvedRovingTimes } from '../keys/roving'
import { valuesEqual } from '../model/checks'
import { findComp, findLayer } from '../model/document'
import { findProperty } from '../model/tree'
import type { FrameRate, GraphicDocument, GraphicKey, GraphicLeaf, GraphicValue } from '../model/types'
import { KIND_LEAF } from '../shapes/item'
import { isValidTextPath } from '../text/fields'
import { REFUSALS } from './guards'
import {
  isPseudoPropertyPath,
  isSelectorKindPath,
  resolveCommandProperty,
  resolveUidPath,
  staticValueAt,
  writePropertyWithCopies,
} from './properties'
import { command, type GraphicView, type Unchecked, type Verdict } from './registry'
import { updateLayer } from './updates'
import { isShapeContentValueValid, isValidPropertyValue } from './valueRules'
import {
  commandTick,
  isCompatibleValue,
  isOptionalFiniteNumber,
  keyIdUsable,
  setStaticValue,
  setValueAtTime,
} from './values'

interface Address {
  compId: string
  layerId: string
  path: string
}

interface AtTime {
  t?: number
  keyId?: string
}

/** Values that are facts of a thing, which would be another thing with another one. */
function fixedReason(path: string): string | null {
  if (/^effects\/.*\/_effectId$/.test(path)) return 'Die Effekt-ID kann nicht geändert werden'
  if (isSelectorKindPath(path)) return 'Die Art der Auswahl kann nicht geändert werden'
  if (path.startsWith('contents/') && path.endsWith(`/${KIND_LEAF}`))
    return 'Die Art des Inhalts kann nicht geändert werden'
  return null
}

function isValidValue(
  doc: GraphicDocument,
  { compId, layerId, path }: Address,
  leaf: GraphicLeaf,
  value: unknown,
) {
  const layer = findLayer(findComp(doc, compId)!, layerId)!
  return (
    isCompatibleValue(leaf.value, value) &&
    isValidTextPath(path, value) &&
    isValidPropertyValue(path, value) &&
    (layer.kind !== 'shape' || isShapeContentValueValid(layer, path, value))
  )
}

const isKeyIdUsable = (
  doc: GraphicDocument,
  view: GraphicView,
  leaf: GraphicLeaf,
  { compId, t, keyId }: Unchecked<Address & AtTime>,
) => {
  const comp = findComp(doc, compId)!
  return keyIdUsable(doc, leaf, keyId, commandTick(comp, t as number, view), comp.fps)
}

const setProperty = command<Address & AtTime & { value: GraphicValue }>({
  id: 'prop.set',
  label: 'Eigenschaft setzen',
  menu: ['Animation'],
  enabled(doc, view, given) {
    const params = resolveUidPath(doc, given)
    const leaf = resolveCommandProperty(doc, params)
    if (typeof leaf === 'string') return leaf
    const address = params as Address
    const fixed = fixedReason(address.path)
    if (fixed) return fixed
    const isValid =
      isOptionalFiniteNumber(params.t) &&
      isValidValue(doc, address, leaf, params.value) &&
      isKeyIdUsable(doc, view, leaf, params)
    return isValid || REFUSALS.value
  },
  run(doc, given, view) {
    const { compId, layerId, path, value, t, keyId } = resolveUidPath(doc, given)
    return updateLayer(doc, compId, layerId, (layer, comp) => {
      const leaf = resolveCommandProperty(doc, { compId, layerId, path })
      if (typeof leaf === 'string') return layer
      // Nothing is written into a layer only to hold what it shows anyway.
      if (!findProperty(layer, path) && leaf.keys.length === 0 && valuesEqual(leaf.value, value)) return layer
      if (isPseudoPropertyPath(path))
        return writePropertyWithCopies(layer, path, (old) => setStaticValue(old, value))
      const tick = commandTick(comp, t, view)
      return writePropertyWithCopies(layer, path, (old, isAddressed) =>
        setValueAtTime(old, value, tick, isAddressed ? keyId : undefined, comp.fps),
      )
    })
  },
})

const toggleAnimated = command<Address & AtTime>({
  id: 'prop.toggleAnimated',
  label: 'Stoppuhr umschalten',
  menu: ['Animation'],
  enabled(doc, view, given) {
    const params = resolveUidPath(doc, given)
    const leaf = resolveCommandProperty(doc, params)
    if (typeof leaf === 'string') return leaf
    if (isPseudoPropertyPath(params.path as string)) return REFUSALS.still
    const isValid = isOptionalFiniteNumber(params.t) && isKeyIdUsable(doc, view, leaf, params)
    return isValid || REFUSALS.value
  },
  run(doc, given, view) {
    const { compId, layerId, path, t, keyId } = resolveUidPath(doc, given)
    return updateLayer(doc, compId, layerId, (layer, comp) => {
      const tick = commandTick(comp, t, view)
      return writePropertyWithCopies(layer, path, (leaf, isAddressed, at) =>
        leaf.keys.length === 0
          ? { ...leaf, keys: [makeKey(tick, leaf.value, isAddressed ? keyId : undefined)] }
          : { ...leaf, keys: [], value: staticValueAt(layer, at, leaf, tick) },
      )
    })
  },
})

function checkKeyValues(doc: GraphicDocument, address: Address, leaf: GraphicLeaf, values: unknown): Verdict {
  if (!isRecord(values) || Object.keys(values).length === 0) return REFUSALS.value
  const known = new Set(leaf.keys.map(({ id }) => id))
  if (!Object.keys(values).every((id) => known.has(id))) return 'Keyframe nicht gefunden'
  const isValid = Object.values(values).every((value) => isValidValue(doc, address, leaf, value))
  return isValid || REFUSALS.value
}

const setKeyValues = command<Address & { values: Readonly<Record<string, GraphicValue>> }>({
  id: 'prop.setKeyValues',
  label: 'Keyframe-Werte setzen',
  menu: ['Animation'],
  enabled(doc, _view, given) {
    const params = resolveUidPath(doc, given)
    const leaf = resolveCommandProperty(doc, params)
    if (typeof leaf === 'string') return leaf
    if (isPseudoPropertyPath(params.path as string)) return REFUSALS.still
    return checkKeyValues(doc, params as Address, leaf, params.values)
  },
  run(doc, given) {
    const { compId, layerId, path, values } = resolveUidPath(doc, given)
    return updateLayer(doc, compId, layerId, (layer) => {
      const leaf = resolveCommandProperty(doc, { compId, layerId, path })
      if (typeof leaf === 'string') return layer
      // Keys of copies have ids of their own; they belong together by their place.
      const byPlace = withResolvedRovingTimes(leaf).keys.map(({ id }) => values[id])
      return writePropertyWithCopies(layer, path, (old) => {
        const still = withResolvedRovingTimes(old)
        let changed = false
        const keys = still.keys.map((key, place) => {
          const value = byPlace[place]
          if (value === undefined || valuesEqual(key.v, value)) return key
          changed = true
          return { ...key, v: value }
        })
        return changed ? { ...still, keys } : old
      })
    })
  },
})

/** A value on a way, with the easing of what follows. */
interface Stop {
  t: number
  v: GraphicValue
  easing?: string
}

/** Keys for a whole way. Those that are there already, and easings of the same name, stay as people left them. */
function keysFor({ keys: old }: GraphicLeaf, stops: readonly Stop[], fps: FrameRate): GraphicKey[] {
  const known = new Map(old.map((key) => [key.t, key]))
  const onFrames = new Map(stops.map((stop) => [snapTicksToFrame(stop.t, fps), stop]))
  const way = [...onFrames].sort(([a], [b]) => a - b)
  const keys = way.map(([t, { v }]) => {
    const key = known.get(t)
    return key && valuesEqual(key.v, v) ? key : makeKey(t, v)
  })
  for (const [index, [, { easing }]] of way.slice(0, -1).entries()) {
    const [a, b] = [keys[index]!, keys[index + 1]!]
    if (easingBetween(a, b) !== easing) [keys[index], keys[index + 1]] = easedBetween(a, b, easing)
  }
  return keys
}

const isCourse = (course: unknown) =>
  Array.isArray(course) && course.every((key) => isRecord(key) && isNumber(key.time) && isNumber(key.value))

const setKeys = command<Address & { keys: readonly Stop[]; courses?: GraphicLeaf['courses'] }>({
  id: 'prop.setKeys',
  label: 'Keyframes setzen',
  menu: ['Animation'],
  enabled(doc, _view, given) {
    const params = resolveUidPath(doc, given)
    const leaf = resolveCommandProperty(doc, params)
    if (typeof leaf === 'string') return leaf
    if (isPseudoPropertyPath(params.path as string)) return REFUSALS.still
    const { keys, courses = [] } = params
    const isStop = (stop: unknown) =>
      isRecord(stop) && isNumber(stop.t) && isValidValue(doc, params as Address, leaf, stop.v)
    const isValid =
      Array.isArray(keys) &&
      keys.length > 0 &&
      keys.every(isStop) &&
      Array.isArray(courses) &&
      courses.every(isCourse)
    return isValid || REFUSALS.value
  },
  run(doc, given) {
    const { compId, layerId, path, keys, courses } = resolveUidPath(doc, given)
    return updateLayer(doc, compId, layerId, (layer, { fps }) =>
      writePropertyWithCopies(layer, path, (leaf) =>
        editWithRovingTimes(leaf, (still) => ({ ...still, keys: keysFor(still, keys, fps), courses })),
      ),
    )
  },
})

export const propertyCommands = [setProperty, toggleAnimated, setKeyValues, setKeys]
