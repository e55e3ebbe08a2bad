import { interpolateKeyframes } from '@/common/easing'
import type { EffectInstance } from '@/common/project'
import type { GlEffectUniform } from './types'

const COLOUR_SPACES = { srgb: 0, rec709: 1, rec2020: 2, 'dci-p3': 3, acescg: 4, linear: 5 }

/** The numbers that shaders know the choices of select parameters by, by the parameter's name. */
const NAMED_VALUES: Record<string, Record<string, number>> = {
  noiseType: { basic: 0, turbulent: 1, soft: 2 },
  fractalType: {
    basic: 0,
    turbulentSmooth: 1,
    turbulentSharp: 2,
    dynamic: 3,
    dynamicTwist: 4,
    max: 5,
    rocky: 6,
  },
  overflow: { clip: 0, softClamp: 1, wrapBack: 2 },
  blendingMode: { none: 0, screen: 1, multiply: 2, add: 3 },
  rampShape: { linear: 0, radial: 1 },
  direction: { horizontal: 0, vertical: 1 },
  type: {
    'rect-to-polar': 0,
    'polar-to-rect': 1,
    cells: 0,
    crystals: 1,
    plates: 2,
    bubbles: 3,
    hqCrystals: 4,
    mixedCrystals: 5,
    staticPlate: 6,
    tubular: 7,
  },
  position: { 'top-left': 0, 'top-right': 1, 'bottom-left': 2, 'bottom-right': 3 },
  interpolation: { bilinear: 0, nearest: 1 },
  matchMode: { hsl: 0, rgb: 1 },
  operator: { add: 0, max: 1, maximum: 1, min: 2, minimum: 2, screen: 3 },
  toneMapMode: { pq: 0, hlg: 1, reinhard: 2, filmic: 3 },
  outputMode: { composite: 0, matte: 1, alpha: 2 },
  from: COLOUR_SPACES,
  to: COLOUR_SPACES,
  toneMap: { none: 0, 'aces-filmic': 1, reinhard: 2 },
  keyType: { 'key-out-brighter': 0, 'key-out-darker': 1 },
  paintStyle: { over: 0, behind: 1, reveal: 2 },
}

const numberOf = (value: unknown, fallback: unknown) => {
  for (const candidate of [value, fallback])
    if (Number.isFinite(Number(candidate ?? Number.NaN))) return Number(candidate)
  return 0
}

function scalar({ paramName, default: fallback }: GlEffectUniform, value: unknown): number {
  if (typeof value !== 'string') return numberOf(value, fallback)
  const number = Number.parseFloat(value)
  return Number.isNaN(number) ? numberOf(NAMED_VALUES[paramName]?.[value], fallback) : number
}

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
    const length = Math.max(defaults.length, values.length)
    return Array.from({ length }, (_, i) => numberOf(values[i], defaults[i]))
  }
  const size = type === 'vec2' ? 2 : 3
  return values.length < size
    ? undefined
    : values.slice(0, size).map((entry, i) => numberOf(entry, defaults[i]))
}
