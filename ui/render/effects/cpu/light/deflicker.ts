import { luma } from '../../pixels'
import type { EffectFrame, Pixels } from '../../types'

/** As many as the effect may look back. */
const MOST = 6

/** Pictures after which lamps flicker as before; their mean has none of it. */
function beatOf(mode: string, fps: number): number | null {
  const mains = mode === '50hz' ? 50 : mode === '60hz' ? 60 : 0
  if (!mains) return null
  const misses = Array.from({ length: MOST }, (_, i) => {
    const waves = ((i + 1) * 2 * mains) / fps
    return { count: i + 1, miss: Math.abs(waves - Math.round(waves)) }
  })
  return misses.reduce((best, next) => (next.miss < best.miss - 0.01 ? next : best)).count
}

/** Every seventh pixel tells enough. */
function brightness({ data }: Pixels): number {
  let sum = 0
  for (let i = 0; i < data.length; i += 28) sum += luma(data[i]!, data[i + 1]!, data[i + 2]!)
  return (sum * 28) / data.length
}

/** Flicker comes back to what it was; a cut or a lamp that was switched on doesn't. */
const ALIKE = 1.35
/** More is a flash, and no flicker. */
const LARGEST = 2

/** Brings a picture to the mean brightness of itself and those before it. */
export function applyDeflicker(
  image: Pixels,
  { frameRange, mode }: { frameRange: number; mode: string },
  { earlierFrame, fps }: Pick<EffectFrame, 'earlierFrame' | 'fps'>,
): Pixels {
  const count = beatOf(mode, fps) ?? Math.min(MOST, Math.max(2, Math.round(frameRange)))
  const own = brightness(image)
  if (own < 1) return image
  const lights = Array.from({ length: count + 1 }, (_, ago) => {
    const before = ago > 0 ? earlierFrame?.(ago) : image
    return before ? brightness(before) / own : 0
  })
  const isWithin = (most: number) => (light: number) => light < most && light * most > 1
  const near = lights.slice(0, lights.findLastIndex(isWithin(ALIKE)) || 1).filter(isWithin(LARGEST))
  const factor = near.reduce((sum, light) => sum + light, 0) / near.length
  if (Math.abs(factor - 1) < 0.002) return image
  const { data } = image
  for (let i = 0; i < data.length; i += 4) for (let k = i; k < i + 3; k++) data[k] = data[k]! * factor
  return image
}
