import { storedList, storeJson } from '@/common/basics'
import {
  type GraphicLayer,
  readPreset,
  takesEffects,
  takesLayerStyles,
  type UserGraphicPreset,
} from '@/common/graphics'

const STORAGE_KEY = 'gfx.userPresets.v1'

/** The user's own animation presets; what can't be read is left out. */
export const loadUserPresets = (): UserGraphicPreset[] =>
  storedList(STORAGE_KEY).flatMap((preset) => readPreset(preset) ?? [])

/** Answers whether the presets could be kept. */
export const saveUserPresets = (presets: readonly UserGraphicPreset[]): boolean =>
  storeJson(STORAGE_KEY, presets)

/** Whether a layer can show anything of a preset. */
export const takesPreset = (layer: GraphicLayer, preset: UserGraphicPreset): boolean =>
  (preset.effects.length > 0 && takesEffects(layer)) ||
  (preset.styles.length > 0 && takesLayerStyles(layer.kind)) ||
  (Boolean(preset.textAnimators?.length) && layer.kind === 'text')
