/*
 * Turns the effect catalogue into specs for graphic layers and converts parameter values between
 * the property tree and the renderer. The catalogue is filtered by `unsupportedReason` before any
 * spec is built, and the building of parameters relies on that order. The specs are made at the
 * first lookup and then kept, so later lookups share the same objects.
 */
import { listIn, numberOr } from '@/common/basics'
import {
  builtInEffectPresets,
  EFFECT_CATALOG,
  type EffectDefinition,
  type EffectParameter,
  getEffectDefinition,
} from '@/common/effects'
import type { GraphicValue } from '../model/types'
import { type GraphicParamUi, PARAM_UI, unsupportedReason } from './support'

export interface GraphicEffectParam {
  name: string
  label: string
  ui: GraphicParamUi
  /**
   * In stored form: a toggle is 1 or 0 and a point is a pair of numbers.
   */
  default: GraphicValue
  keyframeable: boolean
  min?: number
  max?: number
  step?: number
  unit?: string
  options?: readonly { value: string; label: string }[]
}

export interface GraphicEffectSpec {
  id: string
  label: string
  category: string
  tags: readonly string[]
  description: string
  params: readonly GraphicEffectParam[]
  presets: readonly { id: string; name: string; params: Readonly<Record<string, GraphicValue>> }[]
}

type Ui = Pick<GraphicEffectParam, 'ui'>

/** The form in which the property tree holds a value of an effect. */
export function effectParamToStored({ ui }: Ui, value: unknown): GraphicValue {
  switch (ui) {
    case 'toggle':
      // Strings don't switch a toggle on here: `true` and 3 give 1, but 'true' gives 0.
      return value === true || (typeof value === 'number' && value !== 0) ? 1 : 0
    case 'slider':
      return numberOr(value)
    case 'point': {
      // Expects an object with `x` and `y`. A pair that is already in stored form has neither and
      // would lose its place, so values must not be converted twice.
      if (typeof value !== 'object' || !value) return [0, 0]
      const { x, y } = value as { x?: unknown; y?: unknown }
      return [numberOr(x), numberOr(y)]
    }
    default:
      return value as GraphicValue
  }
}

/** The form in which effects are drawn. */
export function effectParamFromStored({ ui }: Ui, value: GraphicValue): unknown {
  switch (ui) {
    case 'toggle':
      // Wider than the way in: 0, '0' and an empty string are off, anything else is on.
      return value !== 0 && value !== '0' && value !== ''
    case 'slider':
      return numberOr(value)
    case 'point': {
      const [x = 0, y = 0] = listIn(value)
      return { x, y }
    }
    default:
      return value
  }
}

function paramOf(parameter: EffectParameter): GraphicEffectParam {
  const { name, displayName, keyframeable } = parameter
  // Can't be undefined: hidden parameters are filtered out before, and effects with another type
  // that `PARAM_UI` lacks never get here.
  const ui = PARAM_UI[parameter.type]!
  const more: Partial<GraphicEffectParam> = {}
  // Copies only fields that the parameter has, so a missing limit stays absent.
  for (const field of ['min', 'max', 'step', 'unit', 'options'] as const)
    if (field in parameter) Object.assign(more, { [field]: parameter[field as never] })
  const value = effectParamToStored({ ui }, parameter.default)
  return { name, label: displayName, ui, default: value, keyframeable, ...more }
}

function specOf(effect: EffectDefinition): GraphicEffectSpec {
  const params = effect.parameters.filter(({ type }) => type !== 'hidden').map(paramOf)
  // A preset keeps just the values of shown parameters. Those that it doesn't name are left out,
  // not filled with defaults.
  const presets = builtInEffectPresets(effect.id).map(({ id, name, params: values }) => ({
    id,
    name,
    params: Object.fromEntries(
      params
        .filter((param) => param.name in values)
        .map((param) => [param.name, effectParamToStored(param, values[param.name])]),
    ),
  }))
  const { id, displayName, category, tags, description } = effect
  return { id, label: displayName, category, tags, description, params, presets }
}

let specs: ReadonlyMap<string, GraphicEffectSpec> | undefined

const allSpecs = () =>
  (specs ??= new Map(
    EFFECT_CATALOG.filter((effect) => !unsupportedReason(effect)).map((effect) => [
      effect.id,
      specOf(effect),
    ]),
  ))

export const supportedGraphicEffects = (): GraphicEffectSpec[] => [...allSpecs().values()]

/**
 * Takes any value; one that is no known id finds nothing and gives null.
 */
export const findGraphicEffect = (id: unknown): GraphicEffectSpec | null =>
  allSpecs().get(id as string) ?? null

/** Why graphic layers don't take an effect of the catalogue; none when they do. */
export function effectLabel(id: string): string | null {
  // An id outside the catalogue gets a reason too, so null can only mean that the effect is
  // supported.
  const effect = getEffectDefinition(id)
  return effect ? unsupportedReason(effect) : 'Unbekannter Effekt'
}
