/*
 * Turns a count such as 0 to 100 into the texts that a clip shows one after another. countSteps
 * clamps the wish, goes through it frame by frame and has writer format each value; of equal
 * neighbours the first one is kept. Input without numbers, or with too many frames, throws.
 */
import { isNumber, isRecord } from '@/common/basics'
import { cubicEasing } from '../moves/course'
import { isText } from '../tools/input'

const MOST_STEPS = 20_000

export const COUNT_EASINGS = ['linear', 'ease-in', 'ease-out', 'ease-in-out'] as const

const digitsOf = ({ decimals }: Record<string, unknown>) =>
  isNumber(decimals) ? Math.min(20, Math.max(0, Math.round(decimals))) : 0

function writer({ thousands, decimal, prefix, suffix, ...count }: Record<string, unknown>) {
  const digits = digitsOf(count)
  // The mark between thousands differs from the decimal one unless it was given: with thousands
  // true, decimal ',' and one digit, 1234.5 is written 1.234,5.
  const usual = decimal === ',' ? '.' : ','
  const separator = thousands ? (isText(thousands) ? thousands : usual) : ''
  const point = isText(decimal) ? decimal : separator === '.' ? ',' : '.'
  return (value: number) => {
    const [whole = '', part] = value.toFixed(digits).split('.')
    // \B keeps a separator from the front, so 123456 becomes 123,456. A function as replacement
    // keeps a $ in the separator literal.
    const grouped = whole.replace(/\B(?=(\d{3})+$)/g, () => separator)
    return `${prefix ?? ''}${part ? `${grouped}${point}${part}` : grouped}${suffix ?? ''}`
  }
}

/** The texts of a number that counts, each with its time; a text that stays the same comes once. */
export function countSteps(count: unknown): { steps: { time: number; value: string }[]; summary: string } {
  if (!isRecord(count) || !isNumber(count.from) || !isNumber(count.to))
    throw new Error('count: give {from, to, start, duration} (numbers).')
  const { from, to } = count
  const start = isNumber(count.start) ? Math.max(0, count.start) : 0
  const length = Math.max(1 / 30, isNumber(count.duration) ? count.duration : 1)
  const rate = isNumber(count.fps) && count.fps > 0 ? Math.min(120, count.fps) : 30
  const easing = COUNT_EASINGS.find((name) => name === count.easing) ?? 'linear'
  const write = writer(count)
  const frames = Math.max(1, Math.round(length * rate))
  if (frames > MOST_STEPS)
    throw new Error(`count: at most ${MOST_STEPS} steps — give a shorter duration or fewer fps.`)
  const step = 10 ** -digitsOf(count)
  const steps = Math.round(Math.abs(to - from) / step)
  // Few numbers stand equally long: 3, 2, 1 in three seconds.
  const isFew = easing === 'linear' && steps > 0 && steps < frames
  // From 3 to 1 in 3 s at 30 fps there are 90 frames and 2 steps: frames 0–29 show 3, 30–59 show
  // 2, 60–90 show 1. Without the + 1 the last number would come in the last frame only.
  const shareAt = (frame: number) =>
    isFew
      ? Math.min(steps, Math.floor((frame * (steps + 1)) / frames)) / steps
      : cubicEasing(frame / frames, easing)
  const all = Array.from({ length: frames + 1 }, (_, frame) => ({
    time: Number((start + frame / rate).toFixed(4)),
    value: write(from + (to - from) * shareAt(frame)),
  }))
  return {
    steps: all.filter(({ value }, index) => value !== all[index - 1]?.value),
    summary: `${write(from)} → ${write(to)} in ${length} s`,
  }
}
