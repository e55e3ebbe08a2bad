import { crossfadeCurve } from '@/common/audio'
import type { CrossfadeType } from '@/common/project'

const SAMPLES = 40

/** Paths of the falling and the rising curve in a box of 100 by 100. */
export function crossfadePaths(type: CrossfadeType | undefined): { out: string; in: string } {
  const path = (isRising: boolean) =>
    Array.from({ length: SAMPLES + 1 }, (_, i) => {
      const progress = i / SAMPLES
      const heard = crossfadeCurve(isRising ? progress : 1 - progress, type)
      return `${i ? 'L' : 'M'}${(progress * 100).toFixed(1)} ${((1 - heard) * 100).toFixed(1)}`
    }).join('')
  return { out: path(false), in: path(true) }
}

export const CROSSFADE_LABELS: Record<CrossfadeType, string> = {
  constantPower: 'CP',
  exponential: 'EXP',
  sCurve: 'S',
  constantGain: 'CG',
}

interface CrossfadePreset {
  name: string
  type: CrossfadeType
  /** Seconds. */
  defaultDuration: number
  /** Rising side, drawn in a box of 40 by 20. */
  curvePath: string
}

export const CROSSFADE_PRESETS: CrossfadePreset[] = [
  {
    name: 'Gleichbleibende Lautstärke',
    type: 'constantPower',
    defaultDuration: 0.5,
    curvePath: 'M0 20Q14 2 40 0',
  },
  { name: 'Linear', type: 'constantGain', defaultDuration: 0.5, curvePath: 'M0 20L40 0' },
  { name: 'Exponentiell', type: 'exponential', defaultDuration: 1, curvePath: 'M0 20Q26 18 40 0' },
  { name: 'S-Kurve', type: 'sCurve', defaultDuration: 1, curvePath: 'M0 20C16 20 24 0 40 0' },
]
