import { getEffectDefinition } from '@/common/effects'
import { clipPropertiesOf, clipPropertyLabel, type EffectInstance, type TimelineClip } from '@/common/project'

export interface PickedProperty {
  clipId: string
  propName: string
  label?: string
}

/** What every clip has to link to. */
const PLACE = clipPropertiesOf('place', 'opacity')

/** A control by its name, of a point one of its sides. */
const CONTROL = /^effect(\.[xy])?:(.*)$/s

function controlsOf({ effectId, name }: EffectInstance) {
  const definition = getEffectDefinition(effectId)
  const kind = definition?.isVirtual && definition.parameters[0]?.type
  // Properties are numbers, which no colour is.
  if (!kind || kind === 'color') return []
  const label = `Steuerung: ${name}`
  return kind === 'point'
    ? ['x', 'y'].map((side) => ({ value: `effect.${side}:${name}`, label: `${label} ${side.toUpperCase()}` }))
    : [{ value: `effect:${name}`, label }]
}

/** What can be read of a clip: its place, and the controls that were put on it for just that. */
export const linkableOf = ({ effectInstances = [] }: TimelineClip) => [
  ...PLACE.map((value) => ({ value, label: clipPropertyLabel(value) })),
  ...effectInstances.flatMap(controlsOf),
]

function pathOf(property: string): string {
  const [, side = '', control] = CONTROL.exec(property) ?? []
  if (control !== undefined) return `effect(${JSON.stringify(control)}).value${side}`
  // A scale is a pair, of width and height.
  return `transform.${property}.value${property === 'scale' ? '[0]' : ''}`
}

/**
 * Code that gives a property the value of another one. What an expression answers is added to the property's own
 * value, which therefore goes off. The clip is named by its id, or those of its pieces, which no other title changes.
 */
export function linkExpression(reader: PickedProperty, read: PickedProperty, ids = [read.clipId]) {
  const isOwn = reader.clipId === read.clipId
  const isControl = CONTROL.test(read.propName)
  const named = JSON.stringify(ids.length > 1 ? ids : ids[0])
  const layer = !isOwn ? `thisComp.layer(${named}).` : isControl ? '' : 'thisLayer.'
  return { type: 'custom' as const, params: { __customCode: `${layer}${pathOf(read.propName)} - value` } }
}
