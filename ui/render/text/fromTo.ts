import { clamp01 } from '@/common/basics'
import { seededPermutation } from '@/common/random'
import { easeAmount, rangeShapeAmount } from './selector'
import type { AnimatorProperties, TextAnimator } from './types'

/** Seconds that one piece takes for its way. */
const MOVE_SECONDS = 0.4

const isNumber = (value: unknown) => value !== '' && Number.isFinite(Number(value))

/** An animator that names a start and an end: each piece goes from one to the other, one after the next. */
export const isFromTo = ({ rangeSelector, baseValue }: TextAnimator) =>
  !rangeSelector && baseValue !== undefined && baseValue !== null

const waitOf = ({ stagger = 0, offset = 0 }: TextAnimator, count: number) =>
  (offset / 100) * ((count - 1) * stagger + MOVE_SECONDS)

/** Pieces that begin as they are without it go their way out. */
const isWayOut = ({ property = 'opacity', baseValue }: TextAnimator) =>
  Number(baseValue) === (/^(opacity|scale)/.test(property) ? 100 : 0)

/** Seconds until all pieces have come; none where they go to and fro, or out. */
export const wayOf = (animator: TextAnimator, count: number): number =>
  animator.loop || isWayOut(animator)
    ? 0
    : (count - 1) * (animator.stagger ?? 0) + waitOf(animator, count) + MOVE_SECONDS

/** How much of a piece's start value is left at a time. */
function amountLeft(animator: TextAnimator, place: number, count: number, time: number): number {
  const { stagger = 0, ease, loop, waveFreq = 1 } = animator
  const begin = place * stagger
  if (loop) return 0.5 + 0.5 * Math.sin(2 * Math.PI * waveFreq * (time - begin))
  const wait = waitOf(animator, count)
  return 1 - easeAmount(ease, clamp01((time - begin - wait) / MOVE_SECONDS))
}

function between(from: number | string, to: number | string, share: number): number | string {
  if (isNumber(from) && isNumber(to)) return Number(from) + (Number(to) - Number(from)) * share
  return `color-mix(in srgb, ${to} ${Number((share * 100).toFixed(2))}%, ${from})`
}

/** The property of one piece at a time; null for pieces outside of the range. */
export function fromToProperties(
  animator: TextAnimator,
  index: number,
  count: number,
  time: number,
): AnimatorProperties | null {
  const { property = 'opacity', baseValue = 0, targetValue = 100, rangeStart = 0, rangeEnd = 100 } = animator
  const inRange = count > 1 ? (index / (count - 1)) * 100 : 50
  if (inRange < rangeStart || inRange > rangeEnd) return null
  const shaped = rangeShapeAmount(
    index,
    count,
    { start: rangeStart, end: rangeEnd, shape: animator.rangeShape },
    0,
  )
  const place = animator.randomOrder ? seededPermutation(count, animator.seed ?? 0)[index]! : index
  const value = between(targetValue, baseValue, shaped * amountLeft(animator, place, count, time))
  return { [property === 'color' ? 'fillColor' : property]: value }
}
