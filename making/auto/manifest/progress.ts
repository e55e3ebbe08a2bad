import { allLines, allShots } from '@/making/script'
import type { AutoVideoManifest } from '../records'

export const manifestProgress = ({ phase, storyboard, assets }: AutoVideoManifest) => ({
  phase: phase ?? 'script',
  shotsDone: Object.keys(assets.shots).length,
  shotsTotal: storyboard ? allShots(storyboard).length : 0,
  linesDone: Object.keys(assets.lines).length,
  linesTotal: storyboard ? allLines(storyboard).length : 0,
})

export function describeResume(manifest: AutoVideoManifest): string {
  const { shotsDone, shotsTotal } = manifestProgress(manifest)
  return shotsTotal > 0
    ? `Lauf fortsetzen (${shotsDone} von ${shotsTotal} Clips fertig)`
    : 'Angefangenen Lauf fortsetzen'
}
