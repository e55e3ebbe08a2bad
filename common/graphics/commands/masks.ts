/*
 * Adds, changes and deletes the masks of a layer, which are groups under masks in its property
 * tree. updateMask runs its patch through maskPatch twice, first to accept it and then to get the
 * values in the form they are stored in. Those are written at the given t or, without one, at the
 * tick that commandTick takes from the view.
 */
import { isNumber, isRecord } from '@/common/basics'
import { nextNumbered } from '@/common/names'
import { MASK_MODES, type MaskMode } from '../evaluate/masks'
import { makeMaskGroup } from '../layers/mask'
import { isBezierPath } from '../model/checks'
import {
  childGroups,
  findGroup,
  updateGroup,
  updatePropertyAt,
  withMore,
  withoutChildren,
} from '../model/tree'
import type { BezierPath, GraphicLayer, GraphicValue } from '../model/types'
import { layerCommand, layersCommand } from './define'
import type { Unchecked } from './registry'
import { commandTick, isOptionalFiniteNumber, setValueAtTime } from './values'

const isMode = (value: unknown) => MASK_MODES.includes(value as MaskMode)
const asIs = (value: unknown) => value as GraphicValue
const whenFinite = { isValid: isNumber as (value: unknown) => boolean, stored: asIs }

const MASK_FIELDS: Readonly<
  Record<string, { isValid: (value: unknown) => boolean; stored: (value: unknown) => GraphicValue }>
> = {
  path: { isValid: isBezierPath, stored: asIs },
  mode: { isValid: isMode, stored: asIs },
  inverted: {
    // Booleans are accepted beside 0 and 1, but stored as numbers: true becomes 1.
    isValid: (value) => typeof value === 'boolean' || value === 0 || value === 1,
    stored: Number,
  },
  feather: whenFinite,
  opacity: whenFinite,
  expansion: whenFinite,
}

/** The fields to write and their values, or none when one of them makes no sense. */
function maskPatch(patch: unknown): [field: string, value: GraphicValue][] | null {
  if (!isRecord(patch)) return null
  // A field set to undefined counts as not given, so a patch of nothing else is valid and writes
  // nothing.
  const given = Object.entries(patch).filter(([, value]) => value !== undefined)
  // One unknown or wrong field refuses the whole patch. hasOwn keeps inherited names such as
  // toString from passing as a field.
  if (
    !given.every(([field, value]) => Object.hasOwn(MASK_FIELDS, field) && MASK_FIELDS[field]!.isValid(value))
  )
    return null
  return given.map(([field, value]) => [field, MASK_FIELDS[field]!.stored(value)])
}

/**
 * Looks at the first layer alone, which must exist; both callers act on a single layer.
 */
const hasMask = (maskId: unknown, [layer]: readonly GraphicLayer[]) =>
  findGroup(findGroup(layer!.root, 'masks'), maskId as string) ? true : 'Maske nicht gefunden'

interface NewMask {
  path?: BezierPath
  /** Several layers, each with a path of its own. */
  paths?: Readonly<Record<string, BezierPath>>
  mode?: MaskMode
}

/**
 * paths wins over path. Once it is given, a layer without an entry has no path, and addMask then
 * refuses for all layers.
 */
const newPathOf = ({ path, paths }: Unchecked<NewMask>, layerId: string) =>
  isRecord(paths) ? paths[layerId] : path

const addMask = layersCommand<NewMask>({
  id: 'mask.add',
  label: 'Neue Maske',
  needs: (params, { layers }) =>
    layers.every(({ id }) => isBezierPath(newPathOf(params, id))) &&
    (params.mode === undefined || isMode(params.mode)),
  change: (layer, { mode = 'add', ...params }) =>
    updateGroup(layer, 'masks', (old) => {
      // needs has tested this path for each layer, which is what the cast relies on.
      const path = newPathOf(params, layer.id) as BezierPath
      const mask = makeMaskGroup(nextNumbered('Maske', childGroups(old)), path, mode)
      return withMore(old, 'masks', 'Masken', [mask])
    }),
})

const updateMask = layerCommand<{ maskId: string; patch: object; t?: number }>({
  id: 'mask.update',
  label: 'Maske ändern',
  needs: ({ maskId, patch, t }, { layers }) => [
    () => hasMask(maskId, layers),
    () => maskPatch(patch) !== null && isOptionalFiniteNumber(t),
  ],
  change(layer, { maskId, patch, t }, { comp, view }) {
    const tick = commandTick(comp, t, view)
    // Each field is written into the result of the one before, so a patch of mode and opacity
    // gives one layer with both.
    return (maskPatch(patch) ?? []).reduce(
      (next, [field, value]) =>
        updatePropertyAt(next, `masks/${maskId}/${field}`, (leaf) =>
          setValueAtTime(leaf, value, tick, undefined, comp.fps),
        ),
      layer,
    )
  },
})

const deleteMask = layerCommand<{ maskId: string }>({
  id: 'mask.delete',
  label: 'Maske löschen',
  needs: ({ maskId }, { layers }) => hasMask(maskId, layers),
  change: (layer, { maskId }) => updateGroup(layer, 'masks', (masks) => withoutChildren(masks, [maskId])),
})

export const maskCommands = [addMask, updateMask, deleteMask]
