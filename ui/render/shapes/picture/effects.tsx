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

/** A blurred picture of the shape in one colour, behind it. */
function thrown(step: Step, shape: string, blur: number, colour: string, repeat = 1, x = 0, y = 0) {
  const { input, output } = step
  const names = { blurred: `${output}-blurred`, moved: `${output}-moved`, tint: `${output}-tint` }
  return [
    <feGaussianBlur key="blur" in={shape} stdDeviation={Math.max(0, blur)} result={names.blurred} />,
    <feOffset key="offset" in={names.blurred} dx={x} dy={y} result={names.moved} />,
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

/** Makes an octagon of a square: copies along both diagonals, each moved half as far as the one before. */
const DIAGONALS = [1, -1].flatMap((y) => [4, 2, 1].map((part) => [part / 7, (part / 7) * y] as const))

/** A picture that is wider or narrower than the shape. */
function spread({ input, output }: Step, amount: number): [string, ReactElement[]] {
  if (!amount) return [input, []]
  const name = `${output}-spread`
  const square = (operator: string, radius: number) => (
    <feMorphology key="spread" in={input} operator={operator} radius={radius} result={name} />
  )
  if (amount < 0) return [name, [square('erode', -amount)]]
  const side = amount * (2 - Math.SQRT2)
  const grown = (copies: number) => name + '-moved'.repeat(copies)
  return [
    `${name}-round`,
    [
      square('dilate', amount - side),
      ...DIAGONALS.map(([x, y], i) => <Moved key={i} from={grown(i)} by={[x * side, y * side]} />),
      <feOffset key="back" in={grown(DIAGONALS.length)} dx={-side} result={`${name}-round`} />,
    ],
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
    const [shape, wider] = spread(step, number('spread', 0))
    const blur = number('blur', 8) * BLUR
    return [
      ...wider,
      ...thrown(step, shape, blur, colour('#000000'), 1, number('offsetX', 4), number('offsetY', 4)),
    ]
  },
  glow: (step) =>
    thrown(
      step,
      step.input,
      step.number('radius', 10),
      step.colour('#ffffff'),
      times(step.number('intensity', 1)),
    ),
  innerShadow: (step) =>
    lit(
      step,
      step.number('blur', 6) * BLUR,
      step.colour('#000000'),
      1,
      1,
      step.number('offsetX', 2),
      step.number('offsetY', 2),
    ),
  innerGlow(step) {
    const intensity = step.number('intensity', 1)
    const opacity = Math.min(1, intensity * 0.3)
    return lit(step, step.number('radius', 8) * BLUR, step.colour('#ffffff'), opacity, times(intensity))
  },
  stroke(step) {
    const width = step.number('width', 2)
    if (width <= 0) return thrown(step, step.input, 0, 'transparent')
    const [shape, wider] = spread(step, width)
    return [...wider, ...thrown(step, shape, 0, step.colour('#ffffff'))]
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
