import { lastPassing } from '@/common/basics'

/** In each stretch between two corners. */
const STEPS = 16
/** Values are read this share of a step inside of it: at a corner itself they may jump. */
const INSIDE = 1e-6
const ROUNDING = 1e-6

/** A stretch in which a number grows evenly, with what it has added up to before. */
interface Step {
  from: number
  value: number
  growth: number
  sum: number
  sumOfSums: number
}

/**
 * A number over the time since 0, and what it adds up to. Whatever moves at a speed that changes has come as far as
 * its speed adds up to: multiplied by the whole time, a new speed would move what lies behind as well.
 */
export class Course {
  /** The highest value, or 0. */
  readonly most: number

  private constructor(private readonly steps: readonly Step[]) {
    this.most = steps.reduce((most, { value }) => Math.max(most, value), 0)
  }

  static constant = (value: number) => new Course([{ from: 0, value, growth: 0, sum: 0, sumOfSums: 0 }])

  /** `corners` are all times at which the number may turn or jump; it stays as it is after the last. */
  static of(valueAt: (time: number) => number, corners: readonly number[]): Course {
    const ends = [0, ...corners.filter((time) => time > 0).toSorted((a, b) => a - b)]
    const steps: Step[] = []
    let [sum, sumOfSums] = [0, 0]
    for (const [k, start] of ends.slice(0, -1).entries()) {
      const length = (ends[k + 1]! - start) / STEPS
      for (let n = 0; n < STEPS && length > 0; n++) {
        const from = start + n * length
        const value = valueAt(from + INSIDE * length)
        const growth = (valueAt(from + (1 - INSIDE) * length) - value) / length
        const step = { from, value, growth, sum, sumOfSums }
        steps.push(step)
        ;[sum, sumOfSums] = [sumIn(step, length), sumOfSumsIn(step, length)]
      }
    }
    const last = ends.at(-1)!
    steps.push({ from: last, value: valueAt(last), growth: 0, sum, sumOfSums })
    return new Course(steps)
  }

  at(time: number): number {
    const { from, value, growth } = this.stepAt(time)
    return value + growth * Math.max(0, time - from)
  }

  /** Between two times. */
  sum(from: number, to: number): number {
    return this.sumUntil(to) - this.sumUntil(from)
  }

  /** Between two times. */
  mean(from: number, to: number): number {
    return to > from ? this.sum(from, to) / (to - from) : this.at(to)
  }

  /** How far something falls from one time to another that is pulled as strongly as this. */
  fall(from: number, to: number): number {
    const [a, b] = [this.stepAt(from), this.stepAt(to)]
    const before = sumOfSumsIn(a, from - a.from) + sumIn(a, from - a.from) * (to - from)
    return sumOfSumsIn(b, to - b.from) - before
  }

  /** When the sum since 0 goes beyond a value. */
  when(sum: number): number {
    const index = lastPassing(this.steps, (step) => step.sum <= sum + ROUNDING)
    const { from, value, growth, sum: before } = this.steps[index]!
    const missing = Math.max(0, sum - before)
    const slopes = value + Math.sqrt(Math.max(0, value * value + 2 * growth * missing))
    if (slopes > 0) return from + (2 * missing) / slopes
    return index < this.steps.length - 1 ? from : Number.POSITIVE_INFINITY
  }

  private sumUntil(time: number): number {
    if (time < 0) return this.steps[0]!.value * time
    const step = this.stepAt(time)
    return sumIn(step, time - step.from)
  }

  private stepAt(time: number): Step {
    return this.steps[lastPassing(this.steps, ({ from }) => from <= time)]!
  }
}

const sumIn = ({ value, growth, sum }: Step, time: number) => sum + value * time + (growth * time * time) / 2

const sumOfSumsIn = ({ value, growth, sum, sumOfSums }: Step, time: number) =>
  sumOfSums + sum * time + (value * time * time) / 2 + (growth * time * time * time) / 6
