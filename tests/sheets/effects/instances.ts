import type { EffectDefinition, EffectParameter, SliderParameter } from '@/common/effects'
import type { EffectInstance } from '@/common/project'

const STRONG = 0.6

/** The end of a slider that lies further off its default. */
export const farEnd = ({ default: value, min, max }: SliderParameter) =>
  max - value >= value - min ? max : min

function strongValue(parameter: EffectParameter): unknown {
  if (parameter.type === 'select') return parameter.options.at(-1)?.value
  if (parameter.type === 'curve')
    return parameter.default.map((value, i) =>
      typeof value === 'number' ? value + Math.cos(i * 1.3) * STRONG : { x: value.x, y: 1 - value.y },
    )
  if (parameter.type !== 'slider') return parameter.default
  return parameter.default + (farEnd(parameter) - parameter.default) * STRONG
}

/** An effect as it is put on a clip. */
export const instanceOf = (
  { id, displayName, parameters }: EffectDefinition,
  params: Readonly<Record<string, unknown>> = {},
): EffectInstance => ({
  instanceId: id,
  effectId: id,
  name: displayName,
  enabled: true,
  order: 0,
  keyframes: {},
  params: { ...Object.fromEntries(parameters.map(({ name, default: value }) => [name, value])), ...params },
})

/** With every slider most of the way to the end of the range that lies further off. */
export const strongInstanceOf = (definition: EffectDefinition) =>
  instanceOf(definition, Object.fromEntries(definition.parameters.map((own) => [own.name, strongValue(own)])))
