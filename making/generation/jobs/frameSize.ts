/*
 * Works out width and height from a shape such as 16:9 and a model's short edge. A size listed in
 * the preset wins, then the built-in pair, and only then is it calculated.
 */
import type { Size } from '@/common/geometry'
import type { GraphPreset } from '../graphs/graph'

type Spec = number | Pick<GraphPreset, 'SIZES' | 'SHORT_EDGE'>

const BUILT_IN: Readonly<Record<string, Size>> = {
  '16:9': { width: 832, height: 480 },
  '9:16': { width: 480, height: 832 },
}

/**
 * Never returns less than one step, so a tiny value cannot become 0.
 */
export const inSteps = (pixels: number, step: number) => Math.max(step, Math.round(pixels / step) * step)

const ratioPart = (text: string | undefined, fallback: number) => {
  const value = Number(text)
  return value > 0 && Number.isFinite(value) ? value : fallback
}

/** The size in which a model draws a shape. */
export function frameSize(aspectRatio: string | null | undefined, spec: Spec): Size {
  const key = aspectRatio || '16:9'
  const edge = typeof spec === 'number' ? spec : spec.SHORT_EDGE
  const fixed = typeof spec === 'number' ? undefined : spec.SIZES?.[key]
  // A copy, so that a caller who changes it leaves the preset intact.
  if (fixed) return { ...fixed }
  const known = BUILT_IN[key]
  // With edge 480, 16:9 gives 832 × 480 here; the calculation below would give 848.
  if (known && (known.width === edge || known.height === edge)) return { ...known }
  const [w, h] = key.split(':')
  const width = ratioPart(w, 16)
  const height = ratioPart(h, 9)
  // The edge is the shorter side: 21:9 at 704 gives 1642.7, rounded to 1648 × 704.
  return width >= height
    ? { width: inSteps((edge * width) / height, 16), height: inSteps(edge, 16) }
    : { width: inSteps(edge, 16), height: inSteps((edge * height) / width, 16) }
}
