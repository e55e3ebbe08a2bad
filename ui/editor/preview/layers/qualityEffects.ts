import {
  DEFAULT_ENHANCE,
  type EffectInstance,
  type FineTuningSettings,
  type QualitySettings,
} from '@/common/project'
import type { ActiveClip } from '@/common/timeline'

type Drawn = Pick<EffectInstance, 'effectId' | 'params' | 'headStart'> & { order: number }

/** Smaller spots of a face vanish when it is smoothed. */
const PORES_PX = 3

function skinSmoothing(fineTuning: unknown): number {
  const { retouch } = (fineTuning ?? {}) as FineTuningSettings
  if (!retouch?.enabled) return 0
  return Math.max(0, ...[retouch.face, retouch.body, retouch.hair].map((part) => part?.smoothing ?? 0))
}

/** Dark parts become lighter, pale colours stronger and edges clearer: nothing becomes black that wasn't. */
const enhancing = ({ intensity, sharpness, clarity }: typeof DEFAULT_ENHANCE): Drawn[] => [
  { effectId: 'highlightsShadows', order: -845, params: { highlights: 0, shadows: 0.4 * intensity } },
  { effectId: 'vibrance', order: -844, params: { amount: 0.3 * intensity } },
  { effectId: 'sharpen', order: -843, params: { amount: 0.25 * clarity, radius: 4 } },
  { effectId: 'sharpen', order: -842, params: { amount: 0.6 * sharpness, radius: 1 } },
]

/** What the quality settings of a clip draw: the same effects that one could add by hand, before those. */
export function qualityEffects({ props }: Pick<ActiveClip, 'props'>): Drawn[] {
  // A word here says how finely a clip is drawn.
  const quality = typeof props?.quality === 'object' ? (props.quality as QualitySettings | null) : null
  const { deflicker, denoise, lighting, enhance } = quality ?? {}
  const drawn: Drawn[] = []
  if (deflicker?.enabled) {
    const { frameRange = 5, mode = 'auto' } = deflicker
    // Else the first picture after each cut would flash: the film goes back further than its clip.
    drawn.push({ effectId: 'deflicker', order: -880, params: { frameRange, mode }, headStart: 0.25 })
  }
  const skin = skinSmoothing(props?.fineTuning)
  if (denoise?.enabled || skin > 0) {
    const { strength = 50, preserveDetail = 50 } = denoise?.enabled ? denoise : { strength: 0 }
    const radius = Math.round(4 - (3 * preserveDetail) / 100)
    // Both calm what lies between edges; the stronger one does it for the other.
    const params = {
      luminance: Math.max(strength, skin),
      color: Math.max(Math.min(100, strength * 1.5), skin),
      radius: skin > 0 ? Math.max(radius, PORES_PX) : radius,
    }
    drawn.push({ effectId: 'reduceNoise', order: -870, params })
  }
  if (lighting?.enabled) {
    const { exposure = 0, highlights = 0, shadows = 0 } = lighting
    // The whole travel is two stops.
    if (exposure)
      drawn.push({ effectId: 'exposure', order: -860, params: { exposure: exposure / 50, gamma: 1 } })
    if (highlights || shadows)
      drawn.push({ effectId: 'highlightsShadows', order: -850, params: { highlights, shadows } })
  }
  if (enhance?.enabled) drawn.push(...enhancing({ ...DEFAULT_ENHANCE, ...enhance }))
  return drawn
}
