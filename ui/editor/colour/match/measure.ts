import type { SimpleColor } from '@/common/effects'
import type { EffectInstance, TimelineClip } from '@/common/project'
import { readPixels, renderClipEffects } from '@/ui/render/effects'
import { filteredColor } from '@/ui/render/looks'
import type { ColorMatchAdjustments } from './fit'
import { imageColorStats } from './stats'

const MOMENT = { time: 0, currentTime: 0, clipSourceTime: 0, clipDuration: 0, fps: 30, scale: 1 }

/** How a clip's picture looks with these sliders, drawn as the film draws it. */
export function gradedStats(
  source: OffscreenCanvas,
  { props }: Pick<TimelineClip, 'props'>,
  { exposure, contrast, saturation, temperature }: ColorMatchAdjustments,
) {
  const settings = (props?.simpleColor ?? {}) as SimpleColor
  const { light, color } = settings.adjust ?? {}
  const adjust = {
    ...settings.adjust,
    light: { ...light, exposure, contrast },
    color: { ...color, richness: saturation, temperature },
  }
  // Ranges of hues are effects of their own, which the picture has already.
  const { hsl: _, ...tried } = filteredColor({ ...settings, adjust })!
  const grade: EffectInstance = {
    instanceId: 'match',
    effectId: 'simpleColorGrade',
    name: 'match',
    enabled: true,
    params: { settings: JSON.stringify(tried) },
    keyframes: {},
  }
  const { picture } = renderClipEffects(source, [grade], MOMENT)
  return imageColorStats(readPixels(picture, source.width, source.height), 1)
}
