import type { Vdm2Record } from '@/common/analysis'
import { jsonOrNull } from '@/common/basics'
import { addToRecord, proseOf } from '@/making/analysis'
import type { Analysed } from './types'

/** Null for what can't be read. */
export async function recordOf(analysed: Analysed | null | undefined): Promise<Vdm2Record | null> {
  if (!analysed) return null
  return analysed.record ?? jsonOrNull(await analysed.analysisBlob.text().catch(() => null))
}

/** The report stays that of the whole video, also when the record is narrowed to some stretches of it. */
export const withRecord = (analysed: Analysed, record: Vdm2Record): Analysed => ({
  ...analysed,
  record,
  analysisBlob: new Blob([JSON.stringify(record)], { type: 'application/json' }),
})

/** What is known of a reference beside its full analysis, or once that is there: later looks have added to it. */
export const withFull = (full: Analysed | null, own: Analysed | null): Analysed | null =>
  full && (!own?.jsonPath || own.jsonPath !== full.jsonPath) ? full : own

/** Lays something into what is known of a video; later analyses of it build on that, and nobody waits for it. */
export function withAdded(
  analysed: Analysed,
  own: Vdm2Record,
  add: (known: Vdm2Record) => Vdm2Record,
): Analysed {
  if (analysed.jsonPath) void addToRecord(analysed.jsonPath, add)
  const record = add(own)
  // Whoever plans reads the report, too.
  return { ...withRecord(analysed, record), reportBlob: proseOf(record) ?? analysed.reportBlob }
}
