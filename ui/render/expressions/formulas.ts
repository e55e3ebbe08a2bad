/*
 * Computes the offset that a named motion adds to a property at a given time. Each formula is a
 * pure function of the input and of a reader that fetches a numeric parameter or its default, so
 * the same moment gives the same result in whatever order frames are drawn. The last function
 * looks up the formula by name and supplies the reader. Motions that scale the property's own
 * value subtract it again at the end, because the caller adds the result to it.
 */
import { fraction } from '@/common/basics'
import { frameIndexAt } from '@/common/timeline'
import { type LoopInput, loopIn, loopOut } from './loops'
import { numberOf } from './params'

type Formula = (input: LoopInput, number: (name: string, fallback: number) => number) => number

const TURN = 6.2831
const { sin, cos, exp, floor, PI, sqrt } = Math

const wiggle: Formula = ({ time }, number) => {
  const u = time * number('frequency', 3)
  const seed = number('seed', 0)
  const octaves = number('octaves', 1)
  const second = octaves >= 2 ? 0.5 * sin(TURN * 2.17 * u + 3.14 * seed) : 0
  const third = octaves >= 3 ? 0.25 * sin(TURN * 4.31 * u + 7.28 * seed) : 0
  return number('amplitude', 50) * (sin(TURN * u + 1.618 * seed) + second + third)
}

const bounce: Formula = ({ time }, number) => {
  const length = number('duration', 1.5)
  if (time >= length) return 0
  // Counts bounces: the whole part tells which one is running and lowers its height, the fraction
  // runs along a parabola that peaks at 1. With the defaults, 0.5625 s is 1.5 bounces along, so
  // the height is 100 · 0.6 = 60.
  const along = (time / length) * number('bounces', 4)
  const f = fraction(along)
  return 4 * number('bounceHeight', 100) * number('damping', 0.6) ** floor(along) * f * (1 - f)
}

const spring: Formula = ({ time, value }, number) => {
  const mass = number('mass', 1)
  const stiffness = number('stiffness', 100)
  const omega = sqrt(stiffness / mass)
  const zeta = number('damping', 10) / (2 * sqrt(stiffness * mass))
  // At a damping ratio of 1 or more nothing swings and the root below would be zero or not a
  // number. The negated test also catches NaN.
  if (!(zeta < 1)) return 0
  const damped = omega * sqrt(1 - zeta ** 2)
  const swing = cos(damped * time) + ((zeta * omega) / damped) * sin(damped * time)
  return value * exp(-zeta * omega * time) * swing - value
}

const overshoot: Formula = ({ time }, number) => {
  const length = number('duration', 0.8)
  if (time >= length) return 0
  const u = time / length
  // The squared factor fades the swing out to 0 at the end, so it meets the early return without a
  // jump.
  return number('overshootAmount', 20) * sin(PI * number('oscillations', 2) * u) * (1 - u) ** 2
}

const swing =
  (curve: (angle: number) => number): Formula =>
  ({ time }, number) =>
    number('amplitude', 30) * curve(2 * PI * number('frequency', 1) * time + (number('phase', 0) * PI) / 180)

/** One value for each step; the same seed gives the same row of values. */
const random: Formula = ({ time }, number) => {
  const step = frameIndexAt(time, number('frequency', 4))
  const seed = number('seed', 0)
  // Math.imul keeps the products within 32 bits. Below, >>> 0 makes the mix unsigned, and the
  // remainder of 10000 maps it to −1 up to just under 1.
  const hash = (Math.imul(step, 2654435761) + Math.imul(seed, 40503)) ^ Math.imul(13, step)
  return number('amplitude', 30) * (((hash >>> 0) % 10000) / 5000 - 1)
}

const smoothRandom: Formula = ({ time }, number) => {
  const w = time * number('speed', 1) + number('seed', 0)
  return number('amplitude', 20) * (sin(2.31 * w) * cos(1.73 * w) + 0.5 * sin(5.17 * w) * cos(3.41 * w))
}

const step: Formula = ({ time }, number) => {
  const steps = Math.max(2, number('steps', 4))
  const height = number('amplitude', 50)
  // Dividing by steps − 1 lets the last step reach the full height: 4 steps of 50 give −25, −8.3,
  // 8.3 and 25. At least two steps keep the divisor above 0.
  return (height * floor(fraction(time * number('frequency', 2)) * steps)) / (steps - 1) - height / 2
}

/** Finer ones can't be seen. */
const MOST_OCTAVES = 8

const noise: Formula = ({ time }, number) => {
  const seed = number('seed', 0)
  const octaves = Math.min(MOST_OCTAVES, Math.max(1, number('octaves', 2)))
  let sum = 0
  let weights = 0
  for (let octave = 0; octave < octaves; octave++) {
    const weight = 2 ** -octave
    const m = time * number('frequency', 1) * 2 ** octave + 1.618 * seed
    sum += weight * sin(TURN * m + 0.7 * seed) * cos(4.1888 * m + 2.3 * seed)
    sum += weight * 0.7 * sin(PI * 1.73 * m + 5.1 * seed) * cos(TURN * 0.89 * m + 1.2 * seed)
    weights += weight
  }
  // Weights halve with each octave, and dividing by their sum keeps more octaves from making the
  // motion larger.
  return (number('amplitude', 30) * sum) / weights
}

const audioReactive: Formula = ({ params, value, context }, number) => {
  const amplitude = number('amplitude', 100)
  const bin = number('frequencyBin', -1)
  const spectrum = context?.frequencyData
  // A bin of 0 or more picks one byte of the spectrum; −1, the default, falls through to the
  // channel levels.
  if (bin >= 0 && spectrum && spectrum.length > bin) return (spectrum[floor(bin)]! / 255) * amplitude
  const [left, right] = context?.audioLevels ?? [0, 0]
  const heard = params.channel === 'left' ? left : params.channel === 'right' ? right : (left + right) / 2
  const inertia = Math.min(number('smoothing', 0) / 100, 0.99)
  // Blends in the present value as a share of the amplitude, which must not be 0 for that
  // division.
  const level = inertia > 0 && amplitude ? heard * (1 - inertia) + (value / amplitude) * inertia : heard
  return level * amplitude
}

/** Every named motion. Each answers what it adds to the property. */
const FORMULAS: Readonly<Record<string, Formula>> = {
  wiggle,
  bounce,
  elastic: ({ time }, number) =>
    number('amplitude', 40) * exp(-number('decay', 5) * time) * sin(2 * PI * number('frequency', 3) * time),
  spring,
  overshoot,
  sineWave: swing(sin),
  cosineWave: swing(cos),
  pulse: ({ time }, number) =>
    number('amplitude', 100) * exp(-number('sharpness', 5) * fraction(time * number('frequency', 2))),
  decay: ({ time, value }, number) => value * exp(-number('speed', 3) * time) - value,
  // The friction applies once per sixtieth of a second, whatever the frame rate.
  inertia: ({ time, value }, number) => value * number('friction', 0.9) ** (60 * time) - value,
  sawtooth: ({ time }, number) => number('amplitude', 50) * (2 * fraction(time * number('frequency', 2)) - 1),
  random,
  smoothRandom,
  loopOut,
  loopIn,
  step,
  noise,
  followThrough: ({ time, value }, number) =>
    0.3 * value * exp(-number('damping', 6) * time) * sin(PI * number('springiness', 8) * time),
  audioReactive,
}

/**
 * Asks for own entries only, so an inherited name such as toString counts as unknown and adds 0.
 */
export const evaluateFormula = (type: string, input: LoopInput): number =>
  Object.hasOwn(FORMULAS, type)
    ? FORMULAS[type]!(input, (name, fallback) => numberOf(input.params, name, fallback))
    : 0
