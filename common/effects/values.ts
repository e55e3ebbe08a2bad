import { clamp, mapValues, millionths } from '@/common/basics'
import { Course, interpolateKeyframes, keyedValue } from '@/common/easing'
import type { EffectInstance, Keyframe } from '@/common/project'
import { getEffectDefinition } from './catalogue'
import type { EffectDefinition, EffectParameter, EffectParamValue, SliderParameter } from './types'

export type EffectParams = Record<string, EffectParamValue | Course>

type Values = Pick<EffectInstance, 'params' | 'keyframes' | 'headStart'>

/** "#f80" and "#ff8800" as the latter; null for anything else. */
function fullHexColour(value: unknown): string | null {
  const digits = /^\s*#([\da-f]{3}|[\da-f]{6})\s*$/i.exec(String(value))?.[1]
  return digits ? `#${digits.length === 3 ? digits.replace(/./g, '$&$&') : digits}` : null
}

/** Ranges are meant for HD: in 4K a distance has twice as many pixels. */
const FINER_THAN_HD = 2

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
      const finer = isInPixels(parameter) ? FINER_THAN_HD : 1
      return goesRound ? number : clamp(number, finer * Math.min(0, parameter.min), finer * parameter.max)
    }
    case 'toggle':
    case 'checkbox':
      return typeof value === 'boolean' || typeof value === 'number' ? Boolean(value) : parameter.default
    case 'color':
      return fullHexColour(value) ?? parameter.default
    default:
      return (value as EffectParamValue | undefined) ?? parameter.default
  }
}

const courses = new WeakMap<readonly Keyframe<unknown>[], { key: string; course: Course }>()

/** From the start of the effect, which may lie before that of its clip. */
function courseOf(
  parameter: SliderParameter,
  { params, keyframes, headStart = 0 }: Partial<Values>,
  scale: number,
): Course {
  const { name } = parameter
  const fixed = params?.[name] ?? parameter.default
  const number = (value: unknown) => scaled(parameter, cleanValue(parameter, value), scale) as number
  const keyed = keyframes?.[name]
  if (!keyed?.length) return Course.constant(number(fixed))
  const key = `${name} ${headStart} ${scale}`
  const known = courses.get(keyed)
  if (known?.key === key) return known.course
  const valueAt = keyedValue(keyed, fixed)
  const course = Course.of(
    (time) => number(valueAt(time - headStart)),
    keyed.map(({ time }) => time + headStart),
  )
  courses.set(keyed, { key, course })
  return course
}

/**
 * The values of an effect's declared parameters at a time inside the clip, each of its parameter's kind.
 * Distances in pixels are multiplied by `scale`, so that they look alike on a smaller copy of the picture.
 */
export function effectParamsAt(
  definition: Pick<EffectDefinition, 'parameters'>,
  instance: Partial<Values>,
  time: number,
  scale = 1,
): EffectParams {
  const { params, keyframes } = instance
  const values: EffectParams = {}
  for (const parameter of definition.parameters) {
    const { name } = parameter
    if ('hasPast' in parameter) {
      values[name] = courseOf(parameter, instance, scale)
      continue
    }
    const value = interpolateKeyframes(keyframes?.[name], params?.[name] ?? parameter.default, time)
    values[name] = scaled(parameter, cleanValue(parameter, value), scale)
  }
  return values
}

/** An effect for a picture with so many times as many pixels along its side, on which it shall look the same. */
export function effectAsFine<Effect extends Pick<EffectInstance, 'effectId' | 'params' | 'keyframes'>>(
  effect: Effect,
  finer: number,
): Effect {
  const { effectId, params, keyframes } = effect
  const inPixels = (getEffectDefinition(effectId)?.parameters ?? []).filter(isInPixels)
  if (finer === 1 || inPixels.length === 0) return effect
  const asFine = (parameter: EffectParameter, value: unknown) =>
    scaled(parameter, cleanValue(parameter, value), finer)
  const sized = inPixels.map((own) => [own.name, asFine(own, params?.[own.name])])
  return {
    ...effect,
    params: { ...params, ...Object.fromEntries(sized) },
    keyframes: mapValues(keyframes ?? {}, (keys, name) => {
      const own = inPixels.find((parameter) => parameter.name === name)
      return own ? keys.map((key) => ({ ...key, value: asFine(own, key.value) })) : keys
    }),
  }
}

const isInPixels = (parameter: EffectParameter) =>
  'unit' in parameter && Boolean(parameter.unit?.startsWith('px'))

function scaled(parameter: EffectParameter, value: EffectParamValue, scale: number): EffectParamValue {
  if (scale === 1 || !isInPixels(parameter)) return value
  if (typeof value === 'number') return millionths(value * scale)
  if (value && typeof value === 'object' && 'x' in value)
    return { x: millionths(value.x * scale), y: millionths(value.y * scale) }
  return value
}
