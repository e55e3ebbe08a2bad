import { pathSampler } from '@/common/graphics'
import type { TimelineClip } from '@/common/project'
import { widthOnPath } from '@/common/titles'
import { arcPathData, overheadCirclePathData, spiralPathData, wavePathData } from '@/ui/render/geometry'

/** Lines for a canvas of a size. */
export const PATHS: Record<string, { name: string; make(width: number, height: number): string }> = {
  arc: { name: 'Bogen', make: (w, h) => arcPathData(0.8 * w, 0.4 * h) },
  wave: { name: 'Welle', make: (w, h) => wavePathData(0.8 * w, 0.4 * h, 2, 0.8) },
  circle: { name: 'Kreis', make: (w, h) => overheadCirclePathData(0.3 * Math.min(w, h)) },
  spiral: { name: 'Spirale', make: (w, h) => spiralPathData(0.3 * Math.min(w, h), 2) },
}

/** Where a text begins on a line so that it stands in its middle; percent of the way. A spiral is read from its beginning. */
export function beginningOn(
  id: string,
  pathData: string | null | undefined,
  clip: Pick<TimelineClip, 'props' | 'title'>,
): number {
  if (!pathData || id === 'spiral') return 0
  return Math.max(0, Math.round(50 - (50 * widthOnPath(clip)) / pathSampler(pathData).length))
}
