/*
 * Translates the parameter specifications of effects and layer styles into one common description
 * of how a value is edited. Effects name their control directly, while for styles it follows from
 * the unit. The result is spread into a property row, so it holds nothing but the kind of editor,
 * the number field and the choices.
 */
import { BLEND_MODES, type GraphicEffectParam, type LayerStyleParam } from '@/common/graphics'
import { STYLE_OPTION_LABELS } from './options'
import type { ChoiceOption, ParamKind, PropertyRow } from './types'

/**
 * `field` is set for numbers and `options` for lists; a colour, switch or point needs just its
 * `paramKind`.
 */
type Editor = Pick<PropertyRow, 'paramKind' | 'field' | 'options'>

/**
 * The record type demands an entry for each control, so a new one fails to compile until it is
 * mapped here.
 */
const EFFECT_KINDS: Readonly<Record<GraphicEffectParam['ui'], ParamKind>> = {
  slider: 'value',
  color: 'color',
  select: 'select',
  toggle: 'toggle',
  point: 'point',
}

/**
 * An object is taken as a finished option; anything else becomes its own label, so 3 turns into
 * value and label `3`.
 */
const asOption = (option: unknown): ChoiceOption =>
  typeof option === 'object' && option
    ? (option as ChoiceOption)
    : { value: String(option), label: String(option) }

/** How a parameter of an effect is edited, in the timeline and on its card. */
export const effectParamEditor = ({ ui, unit, step, min, max, options }: GraphicEffectParam): Editor => ({
  paramKind: EFFECT_KINDS[ui] ?? 'value',
  ...(ui === 'slider' && { field: { unit: unit ?? '', step: step ?? 0.1, min, max } }),
  ...(options && { options: options.map(asOption) }),
})

/**
 * Blend modes are asked first, then the style labels; an option known to neither shows its raw
 * value.
 */
const optionLabel = (option: string) =>
  BLEND_MODES.find(({ id }) => id === option)?.label ?? STYLE_OPTION_LABELS[option] ?? option

/** Likewise for a parameter of a layer style. */
export function styleParamEditor({ unit, options = [] }: LayerStyleParam): Editor {
  // The unit doubles as the type of the parameter: `color`, `option` and `switch` are not measures
  // but select an editor.
  switch (unit) {
    case 'color':
      return { paramKind: 'color' }
    case 'option':
      return {
        paramKind: 'select',
        options: options.map((option) => ({ value: option, label: optionLabel(option) })),
      }
    case 'switch':
      return { paramKind: 'toggle' }
    case '%':
      return { paramKind: 'value', field: { unit, step: 1, min: 0, max: 100 } }
    case '°':
      return { paramKind: 'value', field: { unit, step: 1 } }
    // Every other unit is edited as a length in pixels that cannot go below zero.
    default:
      return { paramKind: 'value', field: { unit: 'px', step: 0.1, min: 0 } }
  }
}
