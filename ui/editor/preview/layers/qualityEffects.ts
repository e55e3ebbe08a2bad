import type { EffectInstance, QualitySettings } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'

type Drawn = Pick<EffectInstance, 'effectId' | 'params'> & { order: number }

/** What the quality settings of a clip draw: the same effects that one could add by hand, before those. */
export function qualityEffects({ props }: Pick<ActiveClip, 'props'>): Drawn[] {
  // A word here says how finely a clip is drawn.
  const quality = typeof props?.quality === 'object' ? (props.quality as QualitySettings | null) : null
  const { deflicker, denoise, lighting } = quality ?? {}
  const drawn: Drawn[] = []
  if (deflicker?.enabled) {
    const { frameRange = 5, mode = 'auto' } = deflicker
    drawn.push({ effectId: 'deflicker', order: -880, params: { frameRange, mode } })
  }
  if (denoise?.enabled) {
    const { strength = 50, preserveDetail = 50 } = denoise
    const radius = Math.round(4 - (3 * preserveDetail) / 100)
    const params = { luminance: strength, color: Math.min(100, strength * 1.5), radius }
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
  return drawn
}
