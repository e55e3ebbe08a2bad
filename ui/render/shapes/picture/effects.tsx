import { Fragment, type ReactElement } from 'react'
import type { PathBox, ShapeEffect } from '@/common/graphics'
import { Layered, Moved } from '../../filters'
import { colourOr } from './colours'

interface Step {
  /** Name of the picture that comes in, and of the one that goes out. */
  input: string
  output: string
  /** Parameters as they are keyed now. */
  number(name: string, fallback: number): number
  colour(fallback: string): string
}

const times = (intensity: number) => Math.min(3, Math.max(1, Math.ceil(intensity)))

/** Makes an octagon of a square: copies along both diagonals, each moved half as far as the one before. */
const DIAGONALS = [1, -1].flatMap((y) => [4, 2, 1].map((part) => [part / 7, (part / 7) * y] as const))

/** What makes a picture wider, or narrower. */
function spread({ input, output }: Step, amount: number): ReactElement[] {
  const name = `${output}-spread`
  const side = Math.max(0, amount) * (2 - Math.SQRT2)
  const [operator, radius] = amount > 0 ? ['dilate', amount - side] : ['erode', -amount]
  const square = <feMorphology key="spread" in={input} operator={operator} radius={radius} result={name} />
  if (!side) return [square]
  const copies = DIAGONALS.map(([x, y], i) => (
    <Moved key={i} from={name + '-moved'.repeat(i)} by={[x * side, y * side]} />
  ))
  return [square, ...copies, <feOffset key="back" dx={-side} />]
}

/** A blurred picture of the shape in one colour, behind it. */
function thrown(step: Step, blur: number, colour: string, wider = 0, repeat = 1, x = 0, y = 0) {
  const { input, output } = step
  const names = { moved: `${output}-moved`, tint: `${output}-tint` }
  return [
    ...(wider ? spread(step, wider) : []),
    <feGaussianBlur key="blur" in={wider ? undefined : input} stdDeviation={Math.max(0, blur)} />,
    <feOffset key="offset" dx={x} dy={y} result={names.moved} />,
    <feFlood key="flood" floodColor={colour} />,
    <feComposite key="tint" in2={names.moved} operator="in" result={names.tint} />,
    <Layered key="merge" parts={[...Array(repeat).fill(names.tint), input]} result={output} />,
  ]
}

/** A blurred edge in one colour, inside of the shape. */
function lit(step: Step, blur: number, colour: string, opacity: number, repeat = 1, x = 0, y = 0) {
  const { input, output } = step
  const names = { blurred: `${output}-blurred`, edge: `${output}-edge`, tint: `${output}-tint` }
  return [
    <feOffset key="offset" in={input} dx={x} dy={y} />,
    <feGaussianBlur key="blur" stdDeviation={Math.max(0, blur)} result={names.blurred} />,
    // What lies in the shape but not in its blurred picture.
    <feComposite key="edge" in={input} in2={names.blurred} operator="out" result={names.edge} />,
    <feFlood key="flood" floodColor={colour} floodOpacity={opacity} />,
    <feComposite key="tint" in2={names.edge} operator="in" result={names.tint} />,
    <Layered key="merge" parts={[input, ...Array(repeat).fill(names.tint)]} result={output} />,
  ]
}

/** How many pixels of blur a length means in the shadows of styles. */
const BLUR = 0.5

const EFFECTS: Readonly<Record<string, (step: Step) => ReactElement[]>> = {
  gaussianBlur: ({ input, output, number }) => [
    <feGaussianBlur key="blur" in={input} stdDeviation={Math.max(0, number('radius', 5))} result={output} />,
  ],
  dropShadow(step) {
    const { number, colour } = step
    const [x, y] = [number('offsetX', 4), number('offsetY', 4)]
    return thrown(step, number('blur', 8) * BLUR, colour('#000000'), number('spread', 0), 1, x, y)
  },
  glow(step) {
    const { number, colour } = step
    return thrown(step, number('radius', 10), colour('#ffffff'), 0, times(number('intensity', 1)))
  },
  innerShadow(step) {
    const { number, colour } = step
    const [x, y] = [number('offsetX', 2), number('offsetY', 2)]
    return lit(step, number('blur', 6) * BLUR, colour('#000000'), 1, 1, x, y)
  },
  innerGlow(step) {
    const intensity = step.number('intensity', 1)
    const opacity = Math.min(1, intensity * 0.3)
    return lit(step, step.number('radius', 8) * BLUR, step.colour('#ffffff'), opacity, times(intensity))
  },
  stroke(step) {
    const width = Math.max(0, step.number('width', 2))
    return thrown(step, 0, width ? step.colour('#ffffff') : 'transparent', width)
  },
}

/** Beyond the shape, for what blurs and shadows add. */
const MARGIN = 400

interface ShapeEffectsFilterProps {
  id: string
  box: PathBox
  effects: readonly ShapeEffect[]
  at(property: string, fallback: number): number
}

const isKnown = (effect: ShapeEffect | undefined) => Object.hasOwn(EFFECTS, effect?.type ?? '')

export const hasDrawnEffects = (effects: unknown): effects is ShapeEffect[] =>
  Array.isArray(effects) && effects.some(isKnown)

/** All effects of a shape as one filter, one after the other. */
export function ShapeEffectsFilter({ id, box, effects, at }: ShapeEffectsFilterProps) {
  let input = 'SourceGraphic'
  // Keyframes name an effect by its place in the list, which also counts unknown ones.
  const steps = effects.flatMap((effect, i) => {
    if (!isKnown(effect)) return []
    const step: Step = {
      input,
      output: `step-${i}`,
      number: (name, fallback) => at(`effects.${i}.${name}`, Number(effect.params?.[name] ?? fallback)),
      colour: (fallback) => colourOr(effect.params?.color, fallback),
    }
    input = step.output
    return EFFECTS[effect.type]!(step).map((part) => <Fragment key={`${i}-${part.key}`}>{part}</Fragment>)
  })
  return (
    <filter
      id={id}
      filterUnits="userSpaceOnUse"
      x={box.x - MARGIN}
      y={box.y - MARGIN}
      width={box.width + 2 * MARGIN}
      height={box.height + 2 * MARGIN}
      colorInterpolationFilters="sRGB"
    >
      {steps}
    </filter>
  )
}
