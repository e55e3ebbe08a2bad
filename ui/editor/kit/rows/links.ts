import { getEffectDefinition } from '@/common/effects'
import { type ClipExpression, clipPropertiesOf, clipPropertyLabel, type TimelineClip } from '@/common/project'

export interface PickedProperty {
  clipId: string
  propName: string
  label?: string
}

/** What every clip has to link to. */
const PLACE = clipPropertiesOf('place', 'opacity')

const CONTROL = 'effect:'

/** What can be read of a clip: its place, and the controls that were put on it for just that. */
export const linkableOf = ({ effectInstances = [] }: TimelineClip) => [
  ...PLACE.map((value) => ({ value, label: clipPropertyLabel(value) })),
  ...effectInstances
    .filter(({ effectId }) => getEffectDefinition(effectId)?.isVirtual)
    .map(({ name }) => ({ value: CONTROL + name, label: `Steuerung: ${name}` })),
]

function pathOf(property: string): string {
  if (property.startsWith(CONTROL)) return `effect(${JSON.stringify(property.slice(CONTROL.length))}).value`
  // A scale is a pair, of width and height.
  return `transform.${property}.value${property === 'scale' ? '[0]' : ''}`
}

/**
 * Code that gives a property the value of another one. What an expression answers is added to the property's own
 * value, which therefore goes off. The clip is named by its id, which stays when it gets another title.
 */
export function linkExpression(reader: PickedProperty, read: PickedProperty): ClipExpression {
  const isOwn = reader.clipId === read.clipId
  const isControl = read.propName.startsWith(CONTROL)
  const layer = !isOwn ? `thisComp.layer(${JSON.stringify(read.clipId)}).` : isControl ? '' : 'thisLayer.'
  return { type: 'custom', params: { __customCode: `${layer}${pathOf(read.propName)} - value` } }
}
