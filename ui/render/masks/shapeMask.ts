import { numberOr } from '@/common/basics'
import { keyframeValueAt } from '@/common/keyframes'
import type { KeyframeMap } from '@/common/project'
import { MASK_SHAPE_PRESETS } from './shapes'

export interface ShapeMaskTransform {
  /** Of the middle, in halves of the frame. */
  x: number
  y: number
  scale: number
  rotation: number
}

export const DEFAULT_CLIP_MASK = {
  enabled: false,
  mode: 'clip-cutout',
  type: 'shape',
  presetId: 'circle' as string | null,
  invert: false,
  feather: 0.1,
  opacity: 0.7,
  transform: { x: 0, y: 0, scale: 1, rotation: 0 } as ShapeMaskTransform,
  params: {} as Record<string, number>,
}

/** `props.mask` */
export type ShapeMask = typeof DEFAULT_CLIP_MASK

/** A clip's ready-made mask, with everything that the record leaves out. */
export function shapeMaskOf(props: Record<string, unknown> | undefined): ShapeMask {
  const stored = (props?.mask ?? {}) as Partial<ShapeMask>
  return {
    ...DEFAULT_CLIP_MASK,
    ...stored,
    transform: { ...DEFAULT_CLIP_MASK.transform, ...stored.transform },
    params: { ...stored.params },
  }
}

const KEYED = { x: 'maskX', y: 'maskY', scale: 'maskScale', rotation: 'maskRotation' } as const

export function maskAtTime(mask: ShapeMask, keyframes: KeyframeMap | undefined, time: number): ShapeMask {
  if (!mask.enabled || !keyframes) return mask
  const at = (key: string, fallback: number) =>
    numberOr(keyframeValueAt(keyframes, key, time, fallback), fallback)
  const transform = { ...mask.transform }
  for (const [key, property] of Object.entries(KEYED) as [keyof typeof KEYED, string][])
    transform[key] = at(property, transform[key])
  return {
    ...mask,
    transform,
    feather: at('maskFeather', mask.feather),
    opacity: at('maskOpacity', mask.opacity),
  }
}

/** Hundredths of the shorter side for a whole feather. */
const FEATHER_REACH = 6
const SOFT_REACH = 60

/** How far the edge of a soft shape may be spread without reaching its middle, as a part of the way there. */
const LEAVES_MIDDLE = 0.4

function softness({ feather, transform }: ShapeMask, { isSoft, half }: (typeof MASK_SHAPE_PRESETS)[number]) {
  if (feather <= 0.01) return 0
  const wanted = feather * (isSoft ? SOFT_REACH : FEATHER_REACH)
  const most = half && half * LEAVES_MIDDLE * transform.scale
  return most ? most * (1 - Math.exp(-wanted / most)) : wanted
}

/** A mask's outline on a frame in pixels, with how far it is softened. */
export function drawnShape(mask: ShapeMask, { width, height }: { width: number; height: number }) {
  const preset = MASK_SHAPE_PRESETS.find(({ id }) => id === mask.presetId)
  if (!preset) return null
  const unit = Math.min(width, height) / 100
  const { x, y, scale, rotation } = mask.transform
  const place = `translate(${(width / 2) * (1 + x)} ${(height / 2) * (1 + y)})`
  return {
    path: preset.outline({ ...preset.defaultParams, ...mask.params }, width / height),
    transform: `${place} rotate(${rotation}) scale(${Math.max(0.0001, scale) * unit})`,
    blur: softness(mask, preset) * unit,
  }
}
