/*
 * Builds effects that draw nothing and just hold one value for expressions to read. The control
 * helper fills in the fixed fields and puts the display name into the description.
 */
import { color, point, slider, toggle } from '../parameters'
import { thumbnailGradient } from '../swatches'
import type { EffectDefinition, EffectParameter } from '../types'

/** Values that draw nothing: expressions read them by the control's name. */
const control = <Id extends string>(
  id: Id,
  displayName: string,
  tags: string[],
  value: EffectParameter,
): EffectDefinition<Id> => ({
  id,
  displayName,
  category: 'expression-controls',
  description: `Wert für Expressions: effect("${displayName}").value`,
  thumbnail: thumbnailGradient('#475569', '#94a3b8'),
  tags: ['expression', 'ausdruck', 'steuerung', ...tags],
  renderFn: '',
  gpuAccelerated: false,
  isVirtual: true,
  parameters: [value],
})

/**
 * The const assertion makes this a two-element tuple. Without it TypeScript would reject the
 * spread into fixed arguments.
 */
const VALUE = ['value', 'Wert'] as const
/**
 * Used by four controls; colour has its own text.
 */
const READ = 'Was Expressions lesen'

/**
 * Expressions read .value, so the shared parameter name has to stay 'value'.
 */
export const expressionControls = [
  control('sliderControl', 'Schieberegler', ['slider', 'zahl'], slider(...VALUE, 0, [-1000, 1000, 1], READ)),
  control('angleControl', 'Winkel', ['angle', 'grad'], slider(...VALUE, 0, [-360, 360, 1], READ, '°')),
  control('checkboxControl', 'Schalter', ['checkbox'], toggle(...VALUE, false, READ)),
  control(
    'colorControl',
    'Farbe',
    ['color'],
    color(...VALUE, '#ffffff', 'Expressions lesen Rot, Grün und Blau als value[0], [1] und [2], von 0 bis 1'),
  ),
  control('pointControl', 'Punkt', ['point', 'position'], point(...VALUE, { x: 0, y: 0 }, READ)),
]
