/*
 * Translates between the catalogue's parameters and what a model writes. One way,
 * describeEffectParam tells what a parameter takes; the other way, coerceEffectParams resolves
 * each name, converts its value and returns a record under the catalogue's names. Values that
 * can't be read are refused by raising, while those read differently or clamped can leave a line
 * in the notes array that callers pass through.
 */
import { filterValues, isNumber, isRecord, recordIn } from '@/common/basics'
import type { EffectDefinition, EffectParameter } from '@/common/effects'
import { normalizeShapeColor } from '../../shapes/color'
import { choiceFrom, numberFrom, signedPercentFrom, switchFrom } from '../fields'
import { clampToRange, listed, refuse } from '../input'

const told = (value: unknown) => JSON.stringify(value)

const optionsOf = (parameter: EffectParameter) => ('options' in parameter ? parameter.options : undefined)

/** What a model has to know of a parameter to set it. */
export function describeEffectParam(parameter: EffectParameter) {
  // Only undefined and empty text are dropped below, so a min or max of 0 stays visible.
  const { name, type, default: usual } = parameter
  const { min, max, unit } = parameter as { min?: number; max?: number; unit?: string }
  const options = optionsOf(parameter)?.map(({ value }) => value)
  return {
    name,
    type,
    default: usual,
    ...filterValues({ min, max, unit, options }, (value) => value !== undefined && value !== ''),
  }
}

function numberParam(parameter: EffectParameter, value: unknown, notes: string[]): number {
  const { name } = parameter
  const { min, max, unit, step } = parameter as { min?: number; max?: number; unit?: string; step?: number }
  // A percent sign is refused where the parameter has another unit: "50%" for one in px leads to
  // the refusal, while for one in % or without a unit it is read as a number.
  const isShare = String(value).includes('%')
  const given =
    (isShare && unit && unit !== '%' ? null : numberFrom(value)) ??
    refuse(
      `${name} must be a number from ${min ?? '-∞'} to ${max ?? '∞'}${unit ? ` in ${unit}` : ''}, got ${told(value)}`,
    )
  const isPercent = unit === '%' && step === 1 && !isShare
  // Only whole-step percent parameters written without a sign are read anew here; "0.5%" already
  // says what it means. Where max is 0 the sign is then turned: 100 becomes -100, and the note
  // tells so.
  const percent = isPercent ? signedPercentFrom(given) : given
  // "100" of what can only be taken away.
  const number = max === 0 ? -Math.abs(percent) : percent
  if (number !== given) notes.push(`${name} ${given} was read as ${number} percent`)
  // Clamping comes last, so the range applies to the number as it was finally understood.
  return clampToRange(number, name, { min, max }, notes)
}

/** The value as the parameter takes it; raises what is wrong with it. */
export function coerceEffectParam(parameter: EffectParameter, value: unknown, notes: string[]): unknown {
  const { name, type } = parameter
  // The kind is told by the default value first, and only then by options or type. A parameter
  // with a number as default is therefore handled as a number even if it has options.
  if (isNumber(parameter.default)) return numberParam(parameter, value, notes)
  if (typeof parameter.default === 'boolean')
    return switchFrom(value) ?? refuse(`${name} must be true or false, got ${told(value)}`)
  const options = optionsOf(parameter)
  if (options) {
    // Maps the labels to their values, so that a choice can also be given by the name people see.
    const words = Object.fromEntries(options.map((option) => [option.label, option.value]))
    const choices = options.map((option) => option.value)
    return (
      choiceFrom(value, choices, words) ??
      refuse(`${name} must be one of ${listed(choices)}, got ${told(value)}`)
    )
  }
  if (type === 'color')
    return (
      normalizeShapeColor(value) ?? refuse(`${name} must be a colour string like #ff8800, got ${told(value)}`)
    )
  if (parameter.type === 'point') {
    if (!isRecord(value) || !isNumber(value.x) || !isNumber(value.y))
      return refuse(`${name} must be {x, y}, got ${told(value)}`)
    // Where a share of the picture is meant, models also say percent; what expressions read begins at 0.
    const isPercent = !parameter.unit && parameter.default.y > 0 && Math.max(value.x, value.y) > 2
    // The larger coordinate decides for both. With a default y of 0.5 and no unit, {x: 50, y: 50}
    // becomes {x: 0.5, y: 0.5}, {x: 1.5, y: 0.5} stays as it is, and {x: 960, y: 540} is refused
    // as pixels.
    if (isPercent && Math.max(value.x, value.y) > 100) refuse(`${name} is told in percent, not in pixels`)
    return isPercent ? { x: value.x / 100, y: value.y / 100 } : { x: value.x, y: value.y }
  }
  // Kinds without a rule above pass unchanged; clip references are looked up later by the caller.
  return value
}

/**
 * Keeps letters of any script and digits, so "Größe (X)" becomes "größex".
 */
export const plain = (text: string) => text.toLowerCase().replace(/[^\p{L}\d]/gu, '')

/**
 * An exact name wins over a loose match, so a parameter can't be hidden by another whose display
 * name looks the same once simplified.
 */
export function parameterNamed({ id, parameters }: EffectDefinition, wanted: string): EffectParameter {
  const called = (parameter: EffectParameter) => [parameter.name, parameter.displayName].map(plain)
  const known = listed(parameters.map(({ name }) => name)) || 'none'
  return (
    parameters.find(({ name }) => name === wanted) ??
    parameters.find((parameter) => called(parameter).includes(plain(wanted))) ??
    refuse(`${id} has no parameter "${wanted}" (has: ${known})`)
  )
}

/** The parameters as the effect takes them; raises the first that can't be set. */
export function coerceEffectParams(
  definition: EffectDefinition,
  input: unknown,
  notes: string[],
): Record<string, unknown> {
  const entries = Object.entries(recordIn(input)).map(([name, value]) => {
    const parameter = parameterNamed(definition, name)
    return [parameter.name, coerceEffectParam(parameter, value, notes)]
  })
  // Two spellings of one parameter end under the same key, and the later one wins.
  return Object.fromEntries(entries)
}
