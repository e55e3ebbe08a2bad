import { isNumber } from '@/common/basics'
import { getEffectDefinition } from '@/common/effects'
import type { Rect } from '@/common/geometry'
import { finiteOr } from '../model/checks'

type Size = Pick<Rect, 'w' | 'h'>

type Params = Readonly<Record<string, unknown>>
type Reach = (value: (name: string, fallback: number) => number, size: Size) => number

const longSide = ({ w, h }: Size) => Math.max(w, h)

/** How far effects spread a picture, in its own pixels. All others reach as far as their largest distance. */
const REACH: Readonly<Record<string, Reach>> = {
  blur: (p) => p('radius', 5),
  'fast-box-blur': (p) => p('radius', 5) * p('iterations', 3),
  'tilt-shift': (p) => p('blurAmount', 30),
  'compound-blur': (p) => p('maxBlur', 10),
  'directional-blur': (p) => p('distance', 10),
  'radial-blur': (p) => p('amount', 20) ** 2 / 250,
  'vector-blur': (p) => p('amount', 10) * 0.5,
  'zoom-blur': (p, size) => (longSide(size) * p('amount', 20)) / 100,
  'cc-radial-blur': (p, size) => (longSide(size) * p('amount', 10)) / 100,
  'cc-vector-blur': (p) => p('amount', 10),
  dropShadow: (p) => Math.hypot(p('offsetX', 5), p('offsetY', 5)) + p('blur', 0),
  glow: (p) => p('radius', 0),
  'stroke-effect': (p) => p('width', 3),
}

const distances = (id: string, params: Params) =>
  (getEffectDefinition(id)?.parameters ?? [])
    .filter((parameter) => 'unit' in parameter && parameter.unit === 'px')
    .map((parameter) => Math.abs(finiteOr(params[parameter.name], finiteOr(parameter.default, 0))))

/** How far an effect spreads a picture; `scale` for one that is drawn larger or smaller. */
function effectReach(id: string, params: Params, scale: number, size: Size): number {
  const value = (name: string, fallback: number) => finiteOr(params[name], fallback)
  const reach = REACH[id]?.(value, size) ?? Math.max(0, ...distances(id, params))
  return Math.max(0, reach) * scale
}

interface Effect {
  effectId: string
  params: Params
}

/** By how much a layer must be drawn larger on all sides to hold what its effects make of it. */
export const effectStackReach = (effects: readonly Effect[], size: Size): number =>
  Math.ceil(effects.reduce((sum, { effectId, params }) => sum + effectReach(effectId, params, 1, size), 0))

/** Blurs that are worth no more pixels than this. */
const BLUR_CAPS: Readonly<Record<string, readonly [param: string, most: number]>> = {
  blur: ['radius', 50],
  'fast-box-blur': ['radius', 50],
  'compound-blur': ['maxBlur', 50],
  'directional-blur': ['distance', 100],
  'tilt-shift': ['blurAmount', 100],
}

const LEAST_SCALE = 1 / 8

/** What is blurred anyway is drawn smaller: it looks the same and takes a part of the time. */
export function capRasterScaleForBlur(effects: readonly Effect[], scale: number): number {
  let capped = scale
  for (const { effectId, params } of effects) {
    const [name, most] = BLUR_CAPS[effectId] ?? []
    const value = name && params[name]
    while (isNumber(value) && capped > LEAST_SCALE && Math.abs(value) * capped > most!) capped /= 2
  }
  return capped
}
