/*
 * Adds, deletes, moves and eases keyframes and lets them rove. Commands made by keyCommand take
 * key references across layers and run one KeyEdit over each property concerned, while addKey and
 * setRoving address a single property. editLayerKeys is the shared path: it adds the matching keys
 * of linked copies, applies the edit and keeps the visible value when no key is left. An edit must
 * return the very same leaf when nothing changes, because identity is how an untouched layer is
 * recognised.
 */
import { getOrMake, isNumber, isRecord } from '@/common/basics'
import { snapTicksToFrame } from '@/common/time'
import { isHoldProperty } from '../keys/hold'
import { easyEaseKey, type KeySide, makeKey, sortKeysByTime } from '../keys/key'
import { editWithRovingTimes, resolvedKeys } from '../keys/roving'
import { samplePropertyAt } from '../keys/value'
import { isFilledText, isIdList, valuesEqual } from '../model/checks'
import { findProperty, updatePropertyAt } from '../model/tree'
import type {
  FrameRate,
  GraphicDocument,
  GraphicKey,
  GraphicLayer,
  GraphicLeaf,
  Interpolation,
  KeyEase,
} from '../model/types'
import { propertyCommand } from './define'
import { checkLayers } from './guards'
import { timeSeen } from './parenting'
import { copyLinkedPaths, layerForPath, staticValueAt, writePropertyWithCopies } from './properties'
import { command, type GraphicChange, type Needs, type Unchecked } from './registry'
import { updateComp, withLayers } from './updates'
import { commandTick, setValueAtTime, viewTime } from './values'

export interface KeyRef {
  layerId: string
  /**
   * Match names from the layer's root downwards, joined by slashes, as keyRefsOf builds them.
   */
  path: string
  keyId: string
}

const NO_KEYS = 'Keine Keyframes ausgewählt'

function checkRefs(
  doc: GraphicDocument,
  { compId, keyRefs }: { compId?: unknown; keyRefs?: unknown },
): Needs {
  const isRef = (ref: unknown) => isRecord(ref) && [ref.layerId, ref.path, ref.keyId].every(isFilledText)
  // The order matters: later steps cast what the first has proved, and reading the length of
  // missing keyRefs would throw.
  return [
    () => Array.isArray(keyRefs) && keyRefs.every(isRef),
    () => (keyRefs as KeyRef[]).length > 0 || NO_KEYS,
    () => checkLayers(doc, compId, [...new Set((keyRefs as KeyRef[]).map(({ layerId }) => layerId))]),
  ]
}

type KeyEdit = (leaf: GraphicLeaf, chosen: ReadonlySet<string>) => GraphicLeaf

/** Keys of linked copies belong to those at the same time. */
function withLinkedKeys(layer: GraphicLayer, chosen: Map<string, Set<string>>): Map<string, Set<string>> {
  // The sets are copied because ids are added below, while the loop goes on reading the original
  // choice.
  const all = new Map([...chosen].map(([path, ids]) => [path, new Set(ids)]))
  for (const [path, ids] of chosen) {
    // Example: when a chosen key stands at tick 100, a copy's key at tick 100 joins it and one at
    // 101 does not.
    const times = new Set(findProperty(layer, path)?.keys.flatMap(({ id, t }) => (ids.has(id) ? t : [])))
    for (const copy of copyLinkedPaths(layer, path)) {
      const linked = getOrMake(all, copy, () => new Set())
      for (const { id, t } of findProperty(layer, copy)!.keys) if (times.has(t)) linked.add(id)
    }
  }
  return all
}

function editLayerKeys(
  layer: GraphicLayer,
  refs: readonly KeyRef[],
  edit: KeyEdit,
  time: number,
): GraphicLayer {
  // References to the same path are merged, so that an edit sees all chosen keys of a property at
  // once; moveKeys needs this to tell moved keys from those in their way.
  const chosen = new Map<string, Set<string>>()
  for (const { path, keyId } of refs) chosen.set(path, (chosen.get(path) ?? new Set()).add(keyId))
  const ready = [...chosen.keys()].reduce(layerForPath, layer)
  const next = [...withLinkedKeys(ready, chosen)].reduce(
    (result, [path, ids]) =>
      updatePropertyAt(result, path, (leaf) => {
        const edited = edit(leaf, ids)
        // Past this line no key is left, so the value is taken from the leaf as it was before the
        // edit.
        if (edited === leaf || edited.keys.length > 0) return edited
        // What is seen stays when the last key goes.
        return { ...edited, value: staticValueAt(ready, path, leaf, time) }
      }),
    ready,
  )
  // layerForPath alone may have produced a new layer. Without a real edit the original goes back,
  // so this preparation does not count as a change.
  return next === ready ? layer : next
}

/**
 * editOf turns the parameters into a KeyEdit once per run and gets the frame rate for edits that
 * must land on frames. isValid covers just the extra parameters, as checkRefs deals with the
 * references.
 */
const keyCommand = <More extends object>(
  id: string,
  label: string,
  editOf: (params: More, fps: FrameRate) => KeyEdit,
  isValid: (params: Unchecked<More>) => boolean = () => true,
  more: Partial<GraphicChange> = {},
): GraphicChange =>
  command<{ compId: string; keyRefs: readonly KeyRef[] } & More>({
    id,
    label,
    ...more,
    enabled: (doc, _view, params) => [() => checkRefs(doc, params), () => isValid(params)],
    run: (doc, params, view) =>
      updateComp(doc, params.compId, (comp) => {
        const edit = editOf(params, comp.fps)
        const layers = comp.layers.map((layer) => {
          const refs = params.keyRefs.filter(({ layerId }) => layerId === layer.id)
          return editLayerKeys(layer, refs, edit, timeSeen(comp, layer, viewTime(view), layer.id))
        })
        return withLayers(comp, layers)
      }),
  })

/** Changes the chosen keys; the very same property when they stay as they are. */
const changeKeys =
  (change: (key: GraphicKey) => GraphicKey): KeyEdit =>
  (leaf, chosen) => {
    const keys = leaf.keys.map((key) => {
      if (!chosen.has(key.id)) return key
      // change builds a new object even if it alters nothing, so equal contents fall back to the
      // old key; the identity test below depends on that.
      const next = change(key)
      return valuesEqual(next, key) ? key : next
    })
    return keys.every((key, i) => key === leaf.keys[i]) ? leaf : { ...leaf, keys }
  }

const deleteKeys: KeyEdit = (leaf, chosen) => {
  const keys = leaf.keys.filter(({ id }) => !chosen.has(id))
  return keys.length === leaf.keys.length ? leaf : { ...leaf, keys }
}

/**
 * Shifts the chosen keys by delta ticks and snaps them to frames. A delta of 0 ends early, so a
 * key that stands between frames is not pulled onto one by it.
 */
const moveKeys =
  (delta: number, fps: FrameRate): KeyEdit =>
  (leaf, chosen) =>
    delta === 0 || !leaf.keys.some(({ id }) => chosen.has(id))
      ? leaf
      : editWithRovingTimes(leaf, (still) => {
          const moved = still.keys.flatMap((key) =>
            chosen.has(key.id) ? { ...key, t: snapTicksToFrame(key.t + delta, fps) } : [],
          )
          // Moved keys replace those they land on. With keys at 0, 100 and 150, moving the middle
          // one by 50 leaves 0 and 150, provided that 150 is on a frame, and the key that stood
          // there is dropped.
          const taken = new Set(moved.map(({ t }) => t))
          const others = still.keys.filter(({ id, t }) => !chosen.has(id) && !taken.has(t))
          return { ...still, keys: sortKeysByTime([...others, ...moved]) }
        })

const INTERPOLATIONS: readonly unknown[] = ['linear', 'bezier', 'hold']
/**
 * undefined is valid and leaves that side of the key as it is.
 */
const isInterp = (value: unknown) => value === undefined || INTERPOLATIONS.includes(value)

const isEase = (value: unknown) =>
  value === undefined ||
  (isRecord(value) &&
    isNumber(value.speed) &&
    isNumber(value.influence) &&
    value.influence >= 0 &&
    value.influence <= 100)

const addKey = propertyCommand({
  id: 'keys.add',
  label: 'Keyframe hinzufügen',
  change(layer, { path }, { comp, view }) {
    const tick = commandTick(comp, undefined, view)
    // Linked copies get a key as well, each with the value sampled from its own leaf.
    return writePropertyWithCopies(layer, path, (leaf, _isAddressed, at) => {
      const value = samplePropertyAt(leaf, tick, isHoldProperty(at, layer))
      return leaf.keys.length > 0
        ? setValueAtTime(leaf, value, tick, undefined, comp.fps)
        : { ...leaf, keys: [makeKey(tick, value)] }
    })
  },
})

const setRoving = propertyCommand<{ keyIds: readonly string[]; roving: boolean }>({
  id: 'keys.setRoving',
  label: 'Zeitlich gleitend',
  takesStill: true,
  needs(leaf, { keyIds, roving, path, layerId }, { comp }) {
    const keys = resolvedKeys(leaf)
    const has = (id: string) => keys.some((key) => key.id === id)
    // A roving key glides between its neighbours, and the ends lack one. With a single key both
    // entries are the same id.
    const ends = [keys[0]?.id, keys.at(-1)?.id]
    const layer = comp.layers.find(({ id }) => id === layerId)
    return [
      () => (isIdList(keyIds) && keyIds.length > 0 && keyIds.every(has)) || 'Keyframe nicht gefunden',
      () => typeof roving === 'boolean',
      () =>
        !roving ||
        (typeof leaf.value !== 'string' && !isHoldProperty(path as string, layer)) ||
        'Diese Eigenschaft springt und kann nicht gleiten',
      () =>
        !roving ||
        !(keyIds as string[]).some((id) => ends.includes(id)) ||
        'Der erste und der letzte Keyframe können nicht gleiten',
    ]
  },
  change(layer, { layerId, path, keyIds, roving }, { view }) {
    const refs = keyIds.map((keyId) => ({ layerId, path, keyId }))
    // A key that stops roving stays where it was seen.
    const edit: KeyEdit = (leaf, chosen) => {
      // The time a roving key is seen at may differ from its stored t, so the resolved times are
      // read before the flag goes.
      const times = new Map(resolvedKeys(leaf).map(({ id, t }) => [id, t]))
      return changeKeys(({ roving: _, ...key }) =>
        roving ? { ...key, roving: true } : { ...key, t: times.get(key.id)! },
      )(leaf, chosen)
    }
    // The time is used only when an edit removes the last key, and this one removes none.
    return editLayerKeys(layer, refs, edit, viewTime(view))
  },
})

/**
 * An ease given to keys.setEase also turns that side to bezier. A side that is not given keeps its
 * values, both there and in keys.setInterp.
 */
export const keyCommands: readonly GraphicChange[] = [
  addKey,
  keyCommand('keys.delete', 'Keyframes löschen', () => deleteKeys),
  keyCommand<{ deltaTicks: number }>(
    'keys.move',
    'Keyframes verschieben',
    ({ deltaTicks }, fps) => moveKeys(deltaTicks, fps),
    ({ deltaTicks }) => isNumber(deltaTicks),
  ),
  keyCommand<{ side: KeySide }>(
    'keys.easyEase',
    'Sanft beschleunigen',
    ({ side }) => changeKeys((key) => easyEaseKey(key, side)),
    ({ side }) => ['both', 'in', 'out'].includes(side as string),
    { shortcut: 'F9' },
  ),
  keyCommand<{ in?: Interpolation; out?: Interpolation }>(
    'keys.setInterp',
    'Keyframe-Interpolation',
    (params) =>
      changeKeys((key) => ({
        ...key,
        inInterp: params.in ?? key.inInterp,
        outInterp: params.out ?? key.outInterp,
      })),
    (params) => isInterp(params.in) && isInterp(params.out),
  ),
  keyCommand<{ easeIn?: KeyEase; easeOut?: KeyEase }>(
    'keys.setEase',
    'Keyframe-Geschwindigkeit',
    ({ easeIn, easeOut }) =>
      changeKeys((key) => ({
        ...key,
        ...(easeIn && { easeIn, inInterp: 'bezier' as const }),
        ...(easeOut && { easeOut, outInterp: 'bezier' as const }),
      })),
    ({ easeIn, easeOut }) => isEase(easeIn) && isEase(easeOut),
  ),
  setRoving,
]
