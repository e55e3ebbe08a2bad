import { slider } from './parameters'
import { EFFECT_THUMBNAILS, thumbnailGradient } from './swatches'
import type { EffectDefinition } from './types'

type Shaded = Omit<EffectDefinition, 'gpuAccelerated' | 'renderFn' | 'thumbnail'> & {
  /** The routine that stands in for the shader where there is no graphics context. */
  renderFn?: string
  /** Needed where the table of swatches lacks the effect. */
  swatch?: [first: string, second: string]
}

/** An effect that a shader draws. */
export const shaded = ({ swatch, ...effect }: Shaded): EffectDefinition => ({
  renderFn: '',
  gpuAccelerated: true,
  thumbnail: swatch ? thumbnailGradient(...swatch) : EFFECT_THUMBNAILS[effect.id]!,
  ...effect,
})

/** An effect that the processor draws. */
export const painted = ({
  swatch,
  ...effect
}: Omit<Shaded, 'renderFn'> & Pick<EffectDefinition, 'renderFn'>): EffectDefinition => ({
  gpuAccelerated: false,
  thumbnail: swatch ? thumbnailGradient(...swatch) : EFFECT_THUMBNAILS[effect.id]!,
  ...effect,
})

export const percent = (name: string, label: string, value: number, description: string, min = 0) =>
  slider(name, label, value, [min, 100, 1], description, { unit: '%' })

export const pixels = (
  name: string,
  label: string,
  value: number,
  [min, max, step = 1]: [min: number, max: number, step?: number],
  description: string,
) => slider(name, label, value, [min, max, step], description, { unit: 'px' })

export const degrees = (name: string, label: string, value: number, description: string, min = 0) =>
  slider(name, label, value, [min, min + 360, 1], description, { unit: '°' })

/** A place in the picture as two sliders. */
export const middle = [
  percent('centerX', 'Mitte X', 50, 'Waagerechte Lage der Mitte'),
  percent('centerY', 'Mitte Y', 50, 'Senkrechte Lage der Mitte'),
]
