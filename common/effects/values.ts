import { clamp } from '@/common/basics'
import { interpolateKeyframes } from '@/common/easing'
import type { EffectInstance, Keyframe } from '@/common/project'
import type { EffectDefinition, EffectParameter, EffectParamValue } from './types'

export type EffectParams = Record<string, EffectParamValue>

type Values = Pick<EffectInstance, 'params' | 'keyframes' | 'headStart'>

/** In each stretch between two keyframes. */
const STEPS = 16

/** What a keyed number was on average between two times. */
function meanBetween(keyframes: readonly Keyframe<unknown>[], from: number, to: number): number {
  const at = (time: number) => Number(interpolateKeyframes(keyframes, 0, time)) || 0
  if (to <= from) return at(to)
  const inside = keyframes.map(({ time }) => time).filter((time) => time > from && time < to)
  const ends = [from, ...inside.toSorted((a, b) => a - b), to]
  let sum = 0
  for (let k = 1; k < ends.length; k++) {
    const step = (ends[k]! - ends[k - 1]!) / STEPS
    for (let n = 0; n < STEPS; n++) sum += at(ends[k - 1]! + (n + 0.5) * step) * step
  }
  return sum / (to - from)
}

/** Projects and assistants write numbers as text now and then, and older ones leave values out. */
function cleanValue(parameter: EffectParameter, value: unknown): EffectParamValue {
  switch (parameter.type) {
    case 'slider':
    case 'number':
    case 'angle': {
      const number = typeof value === 'string' && value.trim() ? Number(value) : value
      if (typeof number !== 'number' || !Number.isFinite(number)) return parameter.default
      // Far outside its range a number costs an effect minutes; angles go round as often as they like.
      const goesRound = parameter.type === 'angle' || parameter.unit === '°'
      return goesRound ? number : clamp(number, Math.min(0, parameter.min), parameter.max)
    }
    case 'toggle':
    case 'checkbox':
      return typeof value === 'boolean' || typeof value === 'number' ? Boolean(value) : parameter.default
    case 'color':
      return typeof value === 'string' && /^#[\da-f]{6}$/i.test(value) ? value : parameter.default
    default:
      return (value as EffectParamValue | undefined) ?? parameter.default
  }
}

/**
 * The values of an effect's declared parameters at a time inside the clip, each of its parameter's kind.
 * Distances in pixels are multiplied by `scale`, so that they look alike on a smaller copy of the picture.
 */
export function effectParamsAt(
  definition: Pick<EffectDefinition, 'parameters'>,
  { params, keyframes, headStart = 0 }: Partial<Values>,
  time: number,
  scale = 1,
): EffectParams {
  const values: EffectParams = {}
  for (const parameter of definition.parameters) {
    const { name } = parameter
    const keyed = keyframes?.[name]
    const value =
      'isSpeed' in parameter && keyed && keyed.length > 1
        ? meanBetween(keyed, -headStart, time)
        : interpolateKeyframes(keyed, params?.[name] ?? parameter.default, time)
    values[name] = scaled(parameter, cleanValue(parameter, value), scale)
  }
  return values
}

function scaled(parameter: EffectParameter, value: EffectParamValue, scale: number): EffectParamValue {
  if (scale === 1 || !('unit' in parameter) || !parameter.unit?.startsWith('px')) return value
  if (typeof value === 'number') return value * scale
  if (value && typeof value === 'object' && 'x' in value) return { x: value.x * scale, y: value.y * scale }
  return value
}
