import { storedList, storeJson } from '@/common/basics'
import { readPreset, type UserGraphicPreset } from '@/common/graphics'

const STORAGE_KEY = 'gfx.userPresets.v1'

/** The user's own animation presets; what can't be read is left out. */
export const loadUserPresets = (): UserGraphicPreset[] =>
  storedList(STORAGE_KEY).flatMap((preset) => readPreset(preset) ?? [])

/** Answers whether the presets could be kept. */
export const saveUserPresets = (presets: readonly UserGraphicPreset[]): boolean =>
  storeJson(STORAGE_KEY, presets)
