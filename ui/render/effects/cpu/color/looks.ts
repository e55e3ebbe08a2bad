import { clamp01 } from '@/common/basics'
import { LUT_LOOK_FILTERS } from '@/common/effects'
import { mapColours } from '../../pixels'
import type { EffectOf } from '../../types'

/** Three rows of weights for red, green, blue and white. */
type Matrix = readonly (readonly [number, number, number, number])[]

const scale = (factor: number, offset = 0): Matrix => [
  [factor, 0, 0, offset],
  [0, factor, 0, offset],
  [0, 0, factor, offset],
]

/** From a picture without colours (0) to the picture itself (1) and beyond. */
const saturate = (s: number): Matrix => {
  const weights = [0.213, 0.715, 0.072]
  return weights.map((_, out) => {
    const [r, g, b] = weights.map((weight, from) => weight * (1 - s) + (out === from ? s : 0))
    return [r!, g!, b!, 0] as const
  })
}

const SEPIA: Matrix = [
  [0.393, 0.769, 0.189, 0],
  [0.349, 0.686, 0.168, 0],
  [0.272, 0.534, 0.131, 0],
]

const mixed = (to: Matrix, amount: number): Matrix =>
  scale(1).map(
    (row, i) => row.map((value, k) => value + (to[i]![k]! - value) * amount) as unknown as Matrix[0],
  )

/** What the style filters of the looks do, as they are defined for colours. */
const FILTERS: Record<string, (value: number) => Matrix> = {
  saturate: (percent) => saturate(percent / 100),
  grayscale: (percent) => saturate(1 - clamp01(percent / 100)),
  sepia: (percent) => mixed(SEPIA, clamp01(percent / 100)),
  brightness: (percent) => scale(percent / 100),
  contrast: (percent) => scale(percent / 100, 127.5 * (1 - percent / 100)),
  invert: (percent) => scale(1 - percent / 50, 2.55 * percent),
}

/** A built-in look, the same as a clip's own setting of that name gives. */
export const applyLUT: EffectOf<'lookTable'> = (image, { look, intensity }) => {
  const recipe = LUT_LOOK_FILTERS[look]
  if (!recipe || intensity <= 0) return image
  const steps = [...recipe(Math.min(1, intensity / 100)).matchAll(/([\w-]+)\((-?[\d.]+)/g)].map(
    ([, name, value]) => FILTERS[name!]!(Number(value)),
  )
  return steps.reduce(
    (current, matrix) =>
      mapColours(current, (r, g, b) => {
        const [red, green, blue] = matrix as [Matrix[0], Matrix[0], Matrix[0]]
        return [
          red[0] * r + red[1] * g + red[2] * b + red[3],
          green[0] * r + green[1] * g + green[2] * b + green[3],
          blue[0] * r + blue[1] * g + blue[2] * b + blue[3],
        ]
      }),
    image,
  )
}
