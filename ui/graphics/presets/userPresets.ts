import { readPreset, type UserGraphicPreset } from '@/common/graphics'

const STORAGE_KEY = 'gfx.userPresets.v1'

/** The user's own animation presets; what can't be read is left out. */
export function loadUserPresets(): UserGraphicPreset[] {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(STORAGE_KEY) ?? '[]')
    return Array.isArray(stored) ? stored.flatMap((preset) => readPreset(preset) ?? []) : []
  } catch {
    return []
  }
}

/** Answers whether the presets could be kept. */
export function saveUserPresets(presets: readonly UserGraphicPreset[]): boolean {
  try {
    localStorage.setItem(STORAGE_KEY, JSON.stringify(presets))
    return true
  } catch {
    return false
  }
}
