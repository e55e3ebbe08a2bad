import { hundredths, joinedSpans } from '@/common/basics'
import type { AnalysisOrder, Windows } from '@/making/analysis'

const TOLERANCE_S = 0.01
const EDGE_SHARE = 0.15
/** What is looked at closely where a film begins and ends. */
export const EDGE_STAGES = ['shots', 'ocr', 'typography', 'scene', 'detect', 'faces']

export const isIn = (seconds: number, windows: Windows) =>
  windows.some(([from, to]) => seconds >= from - TOLERANCE_S && seconds <= to + TOLERANCE_S)

export const joined = (windows: Windows): Windows => joinedSpans(windows, TOLERANCE_S)

/** What lies in both. */
export const shared = (stretches: Windows, windows: Windows): Windows =>
  stretches
    .flatMap(([start, end]) =>
      windows.map(([from, to]): Windows[number] => [Math.max(start, from), Math.min(end, to)]),
    )
    .filter(([from, to]) => to > from)

/** Where a film begins and ends; all of it when it is short. */
export function edgeWindows(durationS: number): Windows {
  if (!(durationS > 0)) return []
  const edge = hundredths(durationS * EDGE_SHARE)
  const whole = hundredths(durationS)
  if (2 * edge >= whole) return [[0, whole]]
  return [
    [0, edge],
    [hundredths(durationS - durationS * EDGE_SHARE), whole],
  ]
}

export const edgeOrder = (windows: Windows): AnalysisOrder['vdm2'] => ({
  only: ['probe', ...EDGE_STAGES],
  sampleEvery_s: { ocr: 0.5, detect: 1, faces: 1 },
  ranges: Object.fromEntries(EDGE_STAGES.map((stage) => [stage, windows])),
})
