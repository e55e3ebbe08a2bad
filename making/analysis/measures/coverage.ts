import type { Vdm2Record } from '@/common/analysis'

/** Shorter than a picture. */
const SLIVER_S = 0.05

/** Whether a stage looked at all of a stretch, by default of the film: only then is nothing there what it didn't find. */
export function wasLookedAt(
  { run, media, stages }: Vdm2Record,
  stage: 'ocr' | 'asr',
  from = 0,
  to = media?.duration_s ?? 0,
): boolean {
  const ranges = run?.stageCoverage?.[stage]?.ranges
  const isWithin = ([begin, end]: [number, number]) => begin <= from + SLIVER_S && end >= to - SLIVER_S
  return Boolean(stages?.[stage]) && (!ranges || ranges.some(isWithin))
}
