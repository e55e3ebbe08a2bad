import type { Vdm2Record } from '@/common/analysis'
import { isRecord } from '@/common/basics'

/** The largest record that the gateway takes. */
export const MAX_ANALYSIS_BYTES = 64 * 1024 * 1024

const isTimed = (value: unknown) =>
  Array.isArray(value) &&
  value.some(
    (entry) => isRecord(entry) && (typeof entry.time_s === 'number' || typeof entry.start_s === 'number'),
  )

/** Why the gateway would refuse a record; null when it takes it. */
export function recordRejectionReason(record: unknown): string | null {
  if (!isRecord(record)) return 'not a JSON object'
  if (isRecord(record.analysis_meta) && record.analysis_meta.version)
    return 'carries analysis_meta.version — that is the old Z&Q envelope, not a VDM2 record'
  if (isRecord(record.run)) return null
  const isOfMoments = Object.values(record).some(
    (value) => isTimed(value) || (isRecord(value) && Object.values(value).some(isTimed)),
  )
  return isOfMoments
    ? null
    : 'no top-level `run` object, and no per-frame `time_s` or per-shot `start_s` entries'
}

/** Whether all that was asked for had been found before. */
export function isReused({ run }: Vdm2Record, only: readonly string[] = []): boolean {
  const asked = (only.length > 0 ? only : (run?.stagesPlanned ?? [])).filter((stage) => stage !== 'probe')
  return asked.length > 0 && asked.every((stage) => run?.reusedStages?.includes(stage))
}
