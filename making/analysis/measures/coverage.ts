import type { AnalysisStages, Vdm2Record } from '@/common/analysis'

/** Shorter than a picture. */
const SLIVER_S = 0.05

/** The stretches that a stage looked at; null for all of the film. */
export const rangesOf = ({ run }: Vdm2Record, stage: keyof AnalysisStages) =>
  run?.stageCoverage?.[stage]?.ranges ?? null

/** Whether a stage looked at all of a stretch, by default of the film: only then is nothing there what it didn't find. */
export function wasLookedAt(
  record: Vdm2Record,
  stage: 'ocr' | 'asr',
  from = 0,
  to = record.media?.duration_s ?? 0,
): boolean {
  const ranges = rangesOf(record, stage)
  const isWithin = ([begin, end]: [number, number]) => begin <= from + SLIVER_S && end >= to - SLIVER_S
  return Boolean(record.stages?.[stage]) && (!ranges || ranges.some(isWithin))
}
