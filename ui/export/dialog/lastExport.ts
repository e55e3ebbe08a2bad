import { attempt, isRecord, storeJson } from '@/common/basics'
import { CUSTOM_PRESET_ID, findExportPreset } from '@/common/export'

const STORAGE_KEY = 'zq.export.lastPreset'

/** How somebody left the dialog. */
export interface LastExport {
  presetId: string
  /** Where it isn't the film's own. */
  resolution?: string
  quality?: number
  /** For somebody who wants ordinary light. */
  hdr?: null
  matchLoudness?: boolean
}

/** A storage that is full or closed costs the memory of the last export, no export. */
export function loadLastExport(): LastExport {
  const stored = attempt(() => localStorage.getItem(STORAGE_KEY))
  // Earlier versions kept the name of the preset alone.
  const found = attempt(() => JSON.parse(stored!), { presetId: stored })
  const last = isRecord(found) ? (found as Partial<LastExport>) : {}
  return { ...last, presetId: findExportPreset(last.presetId ?? null)?.id ?? CUSTOM_PRESET_ID }
}

export function saveLastExport(last: LastExport) {
  if (!storeJson(STORAGE_KEY, last)) console.warn('[ExportDialog] The settings are not remembered')
}
