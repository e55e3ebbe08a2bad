import { generateId, isSeeded } from '@/common/basics'
import { interpolateKeyframes } from '@/common/easing'
import { type EffectDefinition, type EffectParameter, getEffectDefinition } from '@/common/effects'
import { type EditorState, type EffectInstance, findClip, type TimelineClip } from '@/common/project'

const newInstanceId = () =>
  isSeeded() ? generateId('ei') : `ei-${Date.now()}-${Math.random().toString(36).slice(2, 7)}`

/** A new use of an effect with all its parameters; null for an effect that the catalogue lacks. */
export function createEffectInstance(
  effect: string | EffectDefinition,
  params: Record<string, unknown> = {},
): EffectInstance | null {
  const definition = typeof effect === 'string' ? getEffectDefinition(effect) : effect
  if (!definition) return null
  const defaults = definition.parameters
    .filter(({ name }) => name)
    .map((parameter) => [parameter.name, parameter.default])
  return {
    instanceId: newInstanceId(),
    effectId: definition.id,
    name: definition.displayName,
    enabled: true,
    // Copies: what the caller changes later must not reach the project.
    params: structuredClone({ ...Object.fromEntries(defaults), ...params }),
    keyframes: {},
  }
}

/** The same effects with ids of their own; the list's order is the order of drawing. */
export const copyEffects = (effects: readonly EffectInstance[] | undefined): EffectInstance[] =>
  structuredClone(effects ?? []).map(({ headStart: _, ...effect }, order) => ({
    ...effect,
    instanceId: generateId(effect.effectId || 'fx'),
    ...(effect.order !== undefined && { order }),
  }))

export const clipById = (
  { tracks }: Pick<EditorState, 'tracks'>,
  clipId: string | null | undefined,
): TimelineClip | null => findClip(tracks, clipId)?.clip ?? null

export const isSliderParam = (parameter: EffectParameter) => parameter.type === 'slider'

/** What a parameter shows at a time inside of the clip. */
export function effectParamValueAt(
  instance: EffectInstance,
  parameter: EffectParameter,
  time: number,
): unknown {
  const fixed = instance.params?.[parameter.name] ?? parameter.default
  return interpolateKeyframes(instance.keyframes?.[parameter.name], fixed, time)
}
