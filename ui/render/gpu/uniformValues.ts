/*
 * Turns an effect's stored values into what a shader's uniforms take. A value comes from the
 * keyframes, else from the params, else from the default, and is then read as a single number or
 * as a list, depending on the uniform's type. Select choices become their position in a list, so
 * reordering one changes what shaders draw.
 */
import { interpolateKeyframes } from '@/common/easing'
import type { EffectInstance } from '@/common/project'
import type { GlEffectUniform } from './types'

const COLOUR_SPACES = ['srgb', 'rec709', 'rec2020', 'dci-p3', 'acescg', 'linear']

/** By the name of select parameters, their choices in the order by which shaders count them. */
const CHOICES: Readonly<Record<string, readonly (string | readonly string[])[]>> = {
  noiseType: ['basic', 'turbulent', 'soft'],
  fractalType: ['basic', 'turbulentSmooth', 'turbulentSharp', 'dynamic', 'dynamicTwist', 'max', 'rocky'],
  overflow: ['clip', 'softClamp', 'wrapBack'],
  blendingMode: ['none', 'screen', 'multiply', 'add'],
  rampShape: ['linear', 'radial'],
  direction: ['horizontal', 'vertical'],
  type: [
    ['rect-to-polar', 'cells'],
    ['polar-to-rect', 'crystals'],
    ...['plates', 'bubbles', 'hqCrystals', 'mixedCrystals', 'staticPlate', 'tubular'],
  ],
  position: ['top-left', 'top-right', 'bottom-left', 'bottom-right'],
  interpolation: ['bilinear', 'nearest'],
  matchMode: ['hsl', 'rgb'],
  operator: ['add', ['max', 'maximum'], ['min', 'minimum'], 'screen'],
  toneMapMode: ['pq', 'hlg', 'reinhard', 'filmic'],
  outputMode: ['composite', 'matte', 'alpha'],
  from: COLOUR_SPACES,
  to: COLOUR_SPACES,
  toneMap: ['none', 'aces-filmic', 'reinhard'],
  keyType: ['key-out-brighter', 'key-out-darker'],
  paintStyle: ['over', 'behind', 'reveal'],
}

/**
 * Missing values become NaN first, because `Number(null)` would pass as 0. Switches count as 1 and
 * 0.
 */
const numberOf = (value: unknown, fallback: unknown) => {
  for (const candidate of [value, fallback])
    if (Number.isFinite(Number(candidate ?? Number.NaN))) return Number(candidate)
  return 0
}

function scalar({ paramName, default: fallback }: GlEffectUniform, value: unknown): number {
  if (typeof value !== 'string') return numberOf(value, fallback)
  // Text that starts with a number counts as that number; only other text is looked up as a
  // choice.
  const number = Number.parseFloat(value)
  if (!Number.isNaN(number)) return number
  // Names grouped in one entry share its number: both `max` and `maximum` give 1. Grouping also
  // lets effects with a parameter of the same name use one list, as with `type`.
  const chosen = (CHOICES[paramName] ?? []).findIndex((choice) => [choice].flat().includes(value))
  return chosen < 0 ? numberOf(fallback, 0) : chosen
}

/**
 * Colours need six hex digits: `#ff8000` gives 1, 128 / 255 and 0. A single number gives an empty
 * list.
 */
function list(value: unknown): readonly unknown[] {
  if (Array.isArray(value)) return value
  if (typeof value === 'string' && value.startsWith('#'))
    return [1, 3, 5].map((at) => Number.parseInt(value.slice(at, at + 2), 16) / 255)
  if (value && typeof value === 'object' && 'x' in value && 'y' in value) return [value.x, value.y]
  return []
}

/** What a shader's uniform gets at a time; nothing when the value doesn't fit its type. */
export function uniformValue(
  uniform: GlEffectUniform,
  { params, keyframes }: Partial<Pick<EffectInstance, 'params' | 'keyframes'>>,
  time: number,
): number | number[] | undefined {
  const { paramName, type, default: fallback } = uniform
  const value = interpolateKeyframes(keyframes?.[paramName], params?.[paramName] ?? fallback, time)
  if (type === 'float') return scalar(uniform, value)
  if (type === 'int') return Math.trunc(scalar(uniform, value))
  const defaults = list(fallback)
  const values = list(value)
  if (type === 'float[]') {
    // The longer list decides, so defaults fill the end of a short value: [9] over [1, 2, 3] gives
    // [9, 2, 3].
    const length = Math.max(defaults.length, values.length)
    return Array.from({ length }, (_, i) => numberOf(values[i], defaults[i]))
  }
  const size = type === 'vec2' ? 2 : 3
  // Too few entries give nothing instead of a half-filled vector, while surplus ones are cut off.
  // An entry that is no number takes the default of its place.
  return values.length < size
    ? undefined
    : values.slice(0, size).map((entry, i) => numberOf(entry, defaults[i]))
}
