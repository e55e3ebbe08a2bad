import { slider } from './parameters'
import { thumbnailGradient } from './swatches'
import type { EffectDefinition, EffectParameter } from './types'

type Written<Parameter extends EffectParameter> = Omit<
  EffectDefinition<string, Parameter>,
  'id' | 'displayName' | 'category' | 'gpuAccelerated' | 'renderFn' | 'thumbnail'
> &
  Partial<Pick<EffectDefinition, 'category' | 'renderFn'>>

/** "applyZoomBlur" draws "zoom-blur". */
const routineOf = (id: string) =>
  `apply${id.replace(/(?:^|-)(\w)/g, (_, first: string) => first.toUpperCase())}`

/** How effects are written down that mostly belong to one category. */
export function effectsOf(category: EffectDefinition['category']) {
  const effect =
    (gpuAccelerated: boolean, hasRoutine: boolean) =>
    <Id extends string, Parameter extends EffectParameter>(
      id: Id,
      displayName: string,
      swatch: [first: string, second: string],
      own: Written<Parameter>,
    ): EffectDefinition<Id, Parameter> => ({
      id,
      displayName,
      category,
      gpuAccelerated,
      renderFn: hasRoutine ? routineOf(id) : '',
      thumbnail: thumbnailGradient(...swatch),
      ...own,
    })
  return {
    /** By the processor. */
    painted: effect(false, true),
    /** By a shader; `renderFn` stands in for it where there is no graphics context. */
    shaded: effect(true, false),
    /** By a shader, and by the processor where there is no graphics context. */
    drawn: effect(true, true),
  }
}

export const percent = <Name extends string>(
  name: Name,
  label: string,
  value: number,
  description: string,
  min = 0,
) => slider(name, label, value, [min, 100, 1], description, '%')

/** From the opposite of an effect to all of it. */
export const signed = <Name extends string>(name: Name, label: string, description: string) =>
  percent(name, label, 0, description, -100)

export const pixels = <Name extends string>(
  name: Name,
  label: string,
  value: number,
  [min, max, step = 1]: [min: number, max: number, step?: number],
  description: string,
) => slider(name, label, value, [min, max, step], description, 'px')

export const degrees = <Name extends string>(
  name: Name,
  label: string,
  value: number,
  description: string,
  min = 0,
) => slider(name, label, value, [min, min + 360, 1], description, '°')

/** A place in the picture as two sliders. */
export const middle = [
  percent('centerX', 'Mitte X', 50, 'Waagerechte Lage der Mitte'),
  percent('centerY', 'Mitte Y', 50, 'Senkrechte Lage der Mitte'),
]
