import { readPreset } from '../presets/read'
import type { UserGraphicPreset } from '../presets/types'
import { applyPreset } from './applyPreset'
import { checkLayers, firstRefusal } from './guards'
import { command } from './registry'
import { updateLayers } from './updates'

const apply = command<{
  compId: string
  layerIds: readonly string[]
  preset: UserGraphicPreset
  /** Ticks. */
  at: number
}>({
  id: 'preset.apply',
  label: 'Animationsvorgabe anwenden',
  menu: ['Animation'],
  enabled: (doc, _view, { compId, layerIds, preset, at }) =>
    firstRefusal(
      () => Array.isArray(layerIds),
      () => checkLayers(doc, compId, layerIds as string[]),
      () => readPreset(preset) !== null && Number.isInteger(at) && (at as number) >= 0,
    ),
  run: (doc, { compId, layerIds, preset, at }) =>
    updateLayers(doc, compId, layerIds, (layer) => applyPreset(layer, readPreset(preset)!, at)),
})

export const presetCommands = [apply]
