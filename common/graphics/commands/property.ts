/*
 * Commands that set a property's value, switch its animation on or off, set values of existing
 * keys, or lay down a whole way of keys. `needs` judges the raw parameters against the resolved
 * leaf, and `change` then relies on that. Writing goes through `writePropertyWithCopies`, which
 * calls the given function for the addressed leaf and again for each linked copy. A function that
 * returns its leaf untouched keeps the layer the same object, so unchanged leaves are passed back
 * as they are.
 */
import { isNumber, isRecord } from '@/common/basics'
import { snapTicksToFrame } from '@/common/time'
import { valueDistance } from '../keys/easing'
import { easedBetween, easingBetween, makeKey } from '../keys/key'
import { editWithRovingTimes, withResolvedRovingTimes } from '../keys/roving'
import { valuesEqual } from '../model/checks'
import { findComp, layerIn } from '../model/document'
import { findProperty } from '../model/tree'
import type { FrameRate, GraphicDocument, GraphicKey, GraphicLeaf, GraphicValue } from '../model/types'
import { KIND_LEAF } from '../shapes/item'
import { isValidTextPath } from '../text/fields'
import { type PropertyOfLayer, propertyCommand } from './define'
import { REFUSALS } from './guards'
import {
  isPseudoPropertyPath,
  isSelectorKindPath,
  layerPropertyAt,
  staticValueAt,
  writePropertyWithCopies,
} from './properties'
import type { GraphicView, Unchecked, Verdict } from './registry'
import { isShapeContentValueValid, isValidPropertyValue } from './valueRules'
import {
  commandTick,
  isCompatibleValue,
  isOptionalFiniteNumber,
  keyIdUsable,
  setStaticValue,
  setValueAtTime,
} from './values'

/**
 * `t` is in ticks. `keyId` names a key that the command makes, and goes to the addressed property
 * only.
 */
interface AtTime {
  t?: number
  keyId?: string
}

/** Values that are facts of a thing, which would be another thing with another one. */
function fixedReason(path: string): string | null {
  if (/^effects\/.*\/_effectId$/.test(path)) return 'Die Effekt-ID kann nicht geändert werden'
  if (isSelectorKindPath(path)) return 'Die Art der Auswahl kann nicht geändert werden'
  // Compares the text of the path, so it needs names in it; a place such as `#1` has to be
  // resolved before.
  if (path.startsWith('contents/') && path.endsWith(`/${KIND_LEAF}`))
    return 'Die Art des Inhalts kann nicht geändert werden'
  return null
}

function isValidValue(
  doc: GraphicDocument,
  { compId, layerId, path }: PropertyOfLayer,
  leaf: GraphicLeaf,
  value: unknown,
) {
  // The layer must exist by now, as the leaf was found in it. Rules for shape contents need the
  // layer itself, the others get by with path and value.
  const layer = layerIn(doc, compId, layerId)!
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
  { compId, t, keyId }: Unchecked<PropertyOfLayer & AtTime>,
) => {
  // Judges the id for the tick that `change` will use, worked out from the same `t` and view.
  const comp = findComp(doc, compId)!
  return keyIdUsable(doc, leaf, keyId, commandTick(comp, t as number, view), comp.fps)
}

const setProperty = propertyCommand<AtTime & { value: GraphicValue }>({
  id: 'prop.set',
  label: 'Eigenschaft setzen',
  takesStill: true,
  // A fixed reason ends the matter with its own text; null lets the other checks decide.
  needs: (leaf, params, { doc, view }) =>
    fixedReason(params.path as string) ??
    (isOptionalFiniteNumber(params.t) &&
      isValidValue(doc, params as PropertyOfLayer, leaf, params.value) &&
      isKeyIdUsable(doc, view, leaf, params)),
  change(layer, { path, value, t, keyId }, { comp, view }) {
    // May be a leaf made up from the text source that isn't in the layer yet. With tracking shown
    // as 0, setting 0 leaves the layer alone, while 20 creates the field.
    const leaf = layerPropertyAt(layer, path)!
    // Nothing is written into a layer only to hold what it shows anyway.
    if (!findProperty(layer, path) && leaf.keys.length === 0 && valuesEqual(leaf.value, value)) return layer
    // These have one value for the whole layer, so time and `keyId` play no part.
    if (isPseudoPropertyPath(path))
      return writePropertyWithCopies(layer, path, (old) => setStaticValue(old, value))
    const tick = commandTick(comp, t, view)
    // A copy gets no `keyId`, or the same id would stand for several keys.
    return writePropertyWithCopies(layer, path, (old, isAddressed) =>
      setValueAtTime(old, value, tick, isAddressed ? keyId : undefined, comp.fps),
    )
  },
})

const toggleAnimated = propertyCommand<AtTime>({
  id: 'prop.toggleAnimated',
  label: 'Stoppuhr umschalten',
  needs: (leaf, params, { doc, view }) =>
    isOptionalFiniteNumber(params.t) && isKeyIdUsable(doc, view, leaf, params),
  change(layer, { path, t, keyId }, { comp, view }) {
    const tick = commandTick(comp, t, view)
    // The first key takes over the present value, so nothing jumps. The way back keeps the value
    // at the tick, read by `at`, the path of the leaf in hand, which for a copy differs from
    // `path`.
    return writePropertyWithCopies(layer, path, (leaf, isAddressed, at) =>
      leaf.keys.length === 0
        ? { ...leaf, keys: [makeKey(tick, leaf.value, isAddressed ? keyId : undefined)] }
        : { ...leaf, keys: [], value: staticValueAt(layer, at, leaf, tick) },
    )
  },
})

function checkKeyValues(
  doc: GraphicDocument,
  address: PropertyOfLayer,
  leaf: GraphicLeaf,
  values: unknown,
): Verdict {
  if (!isRecord(values) || Object.keys(values).length === 0) return REFUSALS.value
  const known = new Set(leaf.keys.map(({ id }) => id))
  // Ids come before values, so an unknown key is reported even if its value is invalid too.
  if (!Object.keys(values).every((id) => known.has(id))) return 'Keyframe nicht gefunden'
  const isValid = Object.values(values).every((value) => isValidValue(doc, address, leaf, value))
  return isValid || REFUSALS.value
}

const setKeyValues = propertyCommand<{ values: Readonly<Record<string, GraphicValue>> }>({
  id: 'prop.setKeyValues',
  label: 'Keyframe-Werte setzen',
  needs: (leaf, params, { doc }) => checkKeyValues(doc, params as PropertyOfLayer, leaf, params.values),
  change(layer, { path, values }) {
    // Keys of copies have ids of their own; they belong together by their place.
    const byPlace = withResolvedRovingTimes(layerPropertyAt(layer, path)!).keys.map(({ id }) => values[id])
    return writePropertyWithCopies(layer, path, (old) => {
      // Resolved just like the list above, so that places match: with keys K, L, M and a value 45
      // for L, `byPlace` is undefined, 45, undefined, and the second key of each copy gets 45.
      const still = withResolvedRovingTimes(old)
      let changed = false
      const keys = still.keys.map((key, place) => {
        const value = byPlace[place]
        if (value === undefined || valuesEqual(key.v, value)) return key
        changed = true
        return { ...key, v: value }
      })
      // Returns `old` rather than `still`, since resolving the times alone must not count as a
      // change.
      return changed ? { ...still, keys } : old
    })
  },
})

/** A value on a way, with the easing of what follows. */
interface Stop {
  t: number
  v: GraphicValue
  easing?: string
}

/** Whoever works out a way does so in hundredths. */
const ROUNDED = 0.02

/** Keys for a whole way. Those that are there already, and easings of the same name, stay as people left them. */
function keysFor({ keys: old }: GraphicLeaf, stops: readonly Stop[], fps: FrameRate): GraphicKey[] {
  // Looked up by exact tick. Old keys on ticks that no stop lands on are not carried over.
  const known = new Map(old.map((key) => [key.t, key]))
  // Of several stops that snap to the same frame, the last in the list wins. Stops may come in any
  // order, hence the sorting afterwards.
  const onFrames = new Map(stops.map((stop) => [snapTicksToFrame(stop.t, fps), stop]))
  const way = [...onFrames].sort(([a], [b]) => a - b)
  const keys = way.map(([t, { v }]) => {
    const key = known.get(t)
    const apart = key ? valueDistance(key.v, v) : 0
    // A key at 33.333 stays for a stop of 33.33, as they are 0.003 apart. A distance of 0 between
    // unequal values doesn't count as near, so such a key is made anew.
    return key && (valuesEqual(key.v, v) || (apart > 0 && apart < ROUNDED)) ? key : makeKey(t, v)
  })
  // An easing belongs to the stretch up to the next stop, so that of the last stop is ignored.
  for (const [index, [, { easing }]] of way.slice(0, -1).entries()) {
    // Read from `keys` in each round, because the round before may have replaced the first of the
    // two.
    const [a, b] = [keys[index]!, keys[index + 1]!]
    if (easingBetween(a, b) !== easing) [keys[index], keys[index + 1]] = easedBetween(a, b, easing)
  }
  return keys
}

const setKeys = propertyCommand<{ keys: readonly Stop[] }>({
  id: 'prop.setKeys',
  label: 'Keyframes setzen',
  needs(leaf, params, { doc }) {
    const { keys } = params
    const isStop = (stop: unknown) =>
      isRecord(stop) && isNumber(stop.t) && isValidValue(doc, params as PropertyOfLayer, leaf, stop.v)
    return Array.isArray(keys) && keys.length > 0 && keys.every(isStop)
  },
  // Each leaf is matched with its own old keys, so copies hold on to their own key ids.
  change: (layer, { path, keys }, { comp }) =>
    writePropertyWithCopies(layer, path, (leaf) =>
      editWithRovingTimes(leaf, (still) => ({ ...still, keys: keysFor(still, keys, comp.fps) })),
    ),
})

export const propertyCommands = [setProperty, toggleAnimated, setKeyValues, setKeys]
