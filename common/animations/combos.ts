/*
 * Pairs a way in with a way out under one id. The entries hold no motion themselves:
 * `evaluateComboPreset` looks both halves up by id.
 */
import type { ComboPreset } from './types'

const combo = (
  id: string,
  nameDe: string,
  inPresetId: string,
  outPresetId: string,
  tag?: string,
): ComboPreset => ({
  id,
  nameDe,
  category: 'combo',
  tag,
  defaultDurationMs: 500,
  supportsIntensity: true,
  inPresetId,
  outPresetId,
})

/**
 * The default of 500 ms holds for each half, not for both together, and replaces the halves' own
 * defaults, such as the 900 ms of `bounce-in`.
 */
export const COMBO_ANIMATION_PRESETS = [
  combo('combo-fade', 'Ein- und ausblenden', 'fade-in', 'fade-out', 'Beliebt'),
  combo('combo-slide-through', 'Durchgleiten', 'slide-in-left', 'slide-out-right'),
  combo('combo-rise', 'Auf- und weitersteigen', 'slide-in-up', 'slide-out-up'),
  combo('combo-pop', 'Auf- und wegploppen', 'pop-in', 'pop-out', 'Beliebt'),
  combo('combo-zoom', 'Heran und weiter', 'zoom-in', 'zoom-out-big'),
  combo('combo-spin', 'Ein- und ausdrehen', 'rotate-in', 'rotate-out'),
  combo('combo-bounce', 'Auf- und abprallen', 'bounce-in', 'bounce-out'),
  combo('combo-glitch', 'Gestört', 'glitch-in', 'glitch-out'),
]
