import { clamp } from '@/common/basics'
import type { SimpleColor } from '@/common/effects'
import { share } from './numbers'

export function buildSimpleColorFilters(settings?: SimpleColor | null): string[] {
  const { light = {}, color = {}, effects = {} } = settings?.adjust ?? {}
  const filters: string[] = []

  const eq: string[] = []
  if (light.exposure) eq.push(`brightness=${(share(light.exposure) * 0.4).toFixed(3)}`)
  if (light.contrast) eq.push(`contrast=${(1 + share(light.contrast) * 0.5).toFixed(3)}`)
  if (light.shadows) eq.push(`gamma=${clamp(1 - share(light.shadows) * 0.5, 0.3, 3).toFixed(3)}`)
  if (eq.length > 0) filters.push(`eq=${eq.join(':')}`)

  const saturation = (color.saturation ?? 0) + (light.vibrance ?? 0) * 0.5
  if (saturation !== 0) filters.push(`eq=saturation=${Math.max(0, 1 + share(saturation)).toFixed(3)}`)
  if (color.temperature) {
    const warm = (share(color.temperature) * 0.3).toFixed(3)
    const cold = (share(-color.temperature) * 0.3).toFixed(3)
    filters.push(`colorbalance=rs=${warm}:gs=0:bs=${cold}:rm=${warm}:gm=0:bm=${cold}`)
  }
  if (color.tint) {
    const green = (share(-color.tint) * 0.3).toFixed(3)
    filters.push(`colorbalance=gs=${green}:gm=${green}`)
  }
  if ((effects.vignette ?? 0) > 0)
    filters.push(`vignette=a=${(Math.PI / (4 - share(effects.vignette) * 2)).toFixed(3)}`)
  return filters
}
