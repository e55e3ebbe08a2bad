import { findGraphicEffect, takesEffects } from '@/common/graphics'
import { type DraggedEffect, droppedEffect } from '../view'
import type { LayerDesk } from './desk'
import { layersWith } from './keys/selection'

/** What "effect.add" needs for an effect of the browser and, if one was chosen, its preset. */
export function addEffectParams(
  compId: string | null,
  layerIds: readonly string[],
  { effectId, presetId }: DraggedEffect,
): { compId: string; layerIds: readonly string[]; effectId: string; params?: object } | null {
  const effect = findGraphicEffect(effectId)
  if (!compId || !effect || layerIds.length === 0) return null
  const preset = effect.presets.find(({ id }) => id === presetId)
  return { compId, layerIds, effectId, ...(preset && { params: preset.params }) }
}

/** Puts a dragged effect on the layer that it is dropped on, as a double click does on all that are chosen. */
export function dropEffect(data: DataTransfer, id: string, { compId, run, can, getComp }: LayerDesk) {
  const effect = droppedEffect(data)
  const able = layersWith(getComp(), id).filter((layer) => !layer.switches.locked && takesEffects(layer))
  const layerIds = able.map((layer) => layer.id)
  const params = effect && addEffectParams(compId, layerIds, effect)
  if (!params || can('effect.add', params) !== true) return false
  run('effect.add', params)
  return true
}
