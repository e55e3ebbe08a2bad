import { isNumber, isRecord, messageOf } from '@/common/basics'
import { type EffectDefinition, type EffectParameter, fullHexColour } from '@/common/effects'
import { isText, listed, refuse } from '../input'

const NUMERIC = new Set(['slider', 'number', 'angle'])
const CHOICES = new Set(['select', 'dropdown'])
const SWITCHES = new Set(['checkbox', 'toggle'])

const optionsOf = (parameter: EffectParameter) => ('options' in parameter ? parameter.options : undefined)

export const isNumericParam = (parameter: EffectParameter) =>
  NUMERIC.has(parameter.type) || (isNumber(parameter.default) && !CHOICES.has(parameter.type))

/** What a model has to know of a parameter to set it. */
export function describeEffectParam(parameter: EffectParameter) {
  const { name, type, default: usual } = parameter
  const { min, max, unit } = parameter as { min?: number; max?: number; unit?: string }
  const options = optionsOf(parameter)?.map(({ value }) => value)
  return {
    name,
    type,
    default: usual,
    ...(isNumber(min) && { min }),
    ...(isNumber(max) && { max }),
    ...(unit && { unit }),
    ...(options && { options }),
  }
}

function numberParam(parameter: EffectParameter, value: unknown, notes: string[]): number {
  const { name } = parameter
  const { min, max } = parameter as { min?: number; max?: number }
  const number = isText(value) && value.trim() ? Number(value) : value
  if (!isNumber(number)) return refuse(`${name} must be a number`)
  const clamped = Math.min(max ?? Number.POSITIVE_INFINITY, Math.max(min ?? Number.NEGATIVE_INFINITY, number))
  if (clamped !== number) notes.push(`${name} clamped to ${clamped} (range ${min ?? '-∞'}..${max ?? '∞'})`)
  return clamped
}

/** The value as the parameter takes it; raises what is wrong with it. */
export function coerceEffectParam(parameter: EffectParameter, value: unknown, notes: string[]): unknown {
  const { name, type } = parameter
  if (isNumericParam(parameter)) return numberParam(parameter, value, notes)
  if (SWITCHES.has(type) || typeof parameter.default === 'boolean') {
    if (value === true || value === 'true' || value === 1) return true
    if (value === false || value === 'false' || value === 0) return false
    return refuse(`${name} must be true or false`)
  }
  const options = optionsOf(parameter)
  if (options) {
    const option = options.find((entry) => entry.value === value || String(entry.value) === String(value))
    return option
      ? option.value
      : refuse(`${name} must be one of ${listed(options.map((entry) => String(entry.value)))}`)
  }
  if (type === 'color') return fullHexColour(value) ?? refuse(`${name} must be a colour string like #ff8800`)
  if (type === 'point')
    return isRecord(value) && isNumber(value.x) && isNumber(value.y)
      ? { x: value.x, y: value.y }
      : refuse(`${name} must be {x, y}`)
  return value
}

/** The parameters that can be set; what cannot is told in the notes. */
export function coerceEffectParams(
  { id, parameters }: EffectDefinition,
  input: unknown,
  notes: string[],
): Record<string, unknown> {
  if (input === undefined || input === null) return {}
  if (!isRecord(input)) {
    notes.push('params must be an object — ignored')
    return {}
  }
  const accepted: Record<string, unknown> = {}
  for (const [name, value] of Object.entries(input)) {
    const parameter = parameters.find((candidate) => candidate.name === name)
    if (!parameter) {
      const known = listed(parameters.map((candidate) => candidate.name)) || 'none'
      notes.push(`${id} has no parameter "${name}" (has: ${known}) — ignored`)
      continue
    }
    try {
      accepted[name] = coerceEffectParam(parameter, value, notes)
    } catch (error) {
      notes.push(`${messageOf(error)} — ignored`)
    }
  }
  return accepted
}
