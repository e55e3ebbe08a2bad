import { findGraphicEffect } from '@/common/graphics'
import type { DraggedEffect } from '../view'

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
