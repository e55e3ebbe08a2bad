import { isNumber, isRecord } from '@/common/basics'
import { MASK_MODES, type MaskMode } from '../evaluate/masks'
import { makeMaskGroup } from '../layers/mask'
import { isBezierPath } from '../model/checks'
import { findComp, findLayer } from '../model/document'
import { childGroups, findGroup, makePropertyGroup, updateGroup, updatePropertyAt } from '../model/tree'
import type { BezierPath, GraphicDocument, GraphicValue } from '../model/types'
import { checkLayer, checkLayers, firstRefusal, layerIdsOf } from './guards'
import { command, type Unchecked } from './registry'
import { updateLayer, updateLayers } from './updates'
import { commandTick, isOptionalFiniteNumber, setValueAtTime } from './values'

interface MaskAddress {
  compId: string
  layerId: string
  maskId: string
}

const isMode = (value: unknown) => MASK_MODES.includes(value as MaskMode)
const asIs = (value: unknown) => value as GraphicValue
const whenFinite = { isValid: isNumber as (value: unknown) => boolean, stored: asIs }

const MASK_FIELDS: Readonly<
  Record<string, { isValid: (value: unknown) => boolean; stored: (value: unknown) => GraphicValue }>
> = {
  path: { isValid: isBezierPath, stored: asIs },
  mode: { isValid: isMode, stored: asIs },
  inverted: {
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
  const given = Object.entries(patch).filter(([, value]) => value !== undefined)
  if (
    !given.every(([field, value]) => Object.hasOwn(MASK_FIELDS, field) && MASK_FIELDS[field]!.isValid(value))
  )
    return null
  return given.map(([field, value]) => [field, MASK_FIELDS[field]!.stored(value)])
}

const checkMask = (
  doc: GraphicDocument,
  { compId, layerId, maskId }: { [Key in keyof MaskAddress]?: unknown },
) =>
  firstRefusal(
    () => checkLayer(doc, compId, layerId),
    () => {
      const masks = findGroup(findLayer(findComp(doc, compId)!, layerId)!.root, 'masks')
      return findGroup(masks, maskId as string) ? true : 'Maske nicht gefunden'
    },
  )

interface NewMask {
  compId: string
  layerId?: string
  path?: BezierPath
  /** Several layers, each with a path of its own. */
  layerIds?: readonly string[]
  paths?: Readonly<Record<string, BezierPath>>
  mode?: MaskMode
}

const newPathOf = ({ path, paths }: Unchecked<NewMask>, layerId: string) =>
  isRecord(paths) ? paths[layerId] : path

const addMask = command<NewMask>({
  id: 'mask.add',
  label: 'Neue Maske',
  menu: ['Ebene'],
  enabled: (doc, _view, params) =>
    firstRefusal(
      () => checkLayers(doc, params.compId, layerIdsOf(params)),
      () => layerIdsOf(params).every((id) => isBezierPath(newPathOf(params, id))),
      () => params.mode === undefined || isMode(params.mode),
    ),
  run: (doc, { mode = 'add', ...params }) =>
    updateLayers(doc, params.compId, layerIdsOf(params), (layer) =>
      updateGroup(layer, 'masks', (old) => {
        const masks = old ?? makePropertyGroup('masks', 'Masken')
        const path = newPathOf(params, layer.id) as BezierPath
        const mask = makeMaskGroup(`Maske ${childGroups(masks).length + 1}`, path, mode)
        return { ...masks, children: [...masks.children, mask] }
      }),
    ),
})

const updateMask = command<MaskAddress & { patch: object; t?: number }>({
  id: 'mask.update',
  label: 'Maske ändern',
  menu: ['Ebene'],
  enabled: (doc, _view, params) =>
    firstRefusal(
      () => checkMask(doc, params),
      () => maskPatch(params.patch) !== null && isOptionalFiniteNumber(params.t),
    ),
  run: (doc, { compId, layerId, maskId, patch, t }, view) =>
    updateLayer(doc, compId, layerId, (layer, comp) => {
      const tick = commandTick(comp, t, view)
      return (maskPatch(patch) ?? []).reduce(
        (next, [field, value]) =>
          updatePropertyAt(next, `masks/${maskId}/${field}`, (leaf) =>
            setValueAtTime(leaf, value, tick, undefined, comp.fps),
          ),
        layer,
      )
    }),
})

const deleteMask = command<MaskAddress>({
  id: 'mask.delete',
  label: 'Maske löschen',
  menu: ['Ebene'],
  enabled: (doc, _view, params) => checkMask(doc, params),
  run: (doc, { compId, layerId, maskId }) =>
    updateLayer(doc, compId, layerId, (layer) =>
      updateGroup(
        layer,
        'masks',
        (masks) =>
          masks && { ...masks, children: masks.children.filter(({ matchName }) => matchName !== maskId) },
      ),
    ),
})

export const maskCommands = [addMask, updateMask, deleteMask]
