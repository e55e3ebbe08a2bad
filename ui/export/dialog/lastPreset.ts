import { attempt } from '@/common/basics'
import { CUSTOM_PRESET_ID, findExportPreset } from '@/common/export'

const STORAGE_KEY = 'zq.export.lastPreset'

/** A storage that is full or closed costs the memory of the last preset, no export. */
export function loadLastPreset(): string {
  return attempt(
    () => findExportPreset(localStorage.getItem(STORAGE_KEY))?.id ?? CUSTOM_PRESET_ID,
    CUSTOM_PRESET_ID,
  )
}

export function saveLastPreset(id: string) {
  try {
    localStorage.setItem(STORAGE_KEY, id)
  } catch (error) {
    console.warn('[ExportDialog] The preset is not remembered:', error)
  }
}
