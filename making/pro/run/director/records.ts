import type { Vdm2Record } from '@/common/analysis'
import { desktop } from '@/host/bridge'
import type { Analysed } from './types'

/** Null for what can't be read. */
export async function recordOf(analysed: Analysed | null | undefined): Promise<Vdm2Record | null> {
  if (!analysed) return null
  if (analysed.record) return analysed.record
  try {
    return JSON.parse(await analysed.analysisBlob.text()) as Vdm2Record
  } catch {
    return null
  }
}

export const withRecord = (analysed: Analysed, record: Vdm2Record): Analysed => ({
  ...analysed,
  record,
  analysisBlob: new Blob([JSON.stringify(record)], { type: 'application/json' }),
})

/** What is known of a reference beside its full analysis, or once that is there: later looks have added to it. */
export const withFull = (full: Analysed | null, own: Analysed | null): Analysed | null =>
  full && (!own?.jsonPath || own.jsonPath !== full.jsonPath) ? full : own

/** Later analyses of the video build on it. */
export async function saveRecord({ jsonPath }: Analysed, record: Vdm2Record): Promise<void> {
  if (!jsonPath) return
  await desktop()
    .fs.writeFile(jsonPath, JSON.stringify(record))
    .catch(() => {})
}
