/*
 * Works out what a loop contributes to a property outside its keyframes. Both exported functions
 * settle type, period and height, then look for a stretch of keyframes to repeat; without one they
 * fall back on a sine-based wave. The loop before the keyframes is computed as one behind them
 * with time negated, so the repeating itself knows a single direction.
 */
import { fraction } from '@/common/basics'
import { numberOf } from './params'
import type { ExpressionContext, ExpressionParams } from './types'

interface Keyed {
  first: number
  last: number
  valueAt(time: number): number
}

/** The stretch of a property's keyframes that is repeated; none with fewer than two. */
function keyedStretch(context: ExpressionContext | undefined, count: number, fromEnd: boolean): Keyed | null {
  const { thisProperty, thisLayer, valueAtTime } = context ?? {}
  const keyframes = thisProperty ? thisLayer?.keyframes?.[thisProperty] : undefined
  if (!thisProperty || !valueAtTime || !keyframes || keyframes.length < 2) return null
  // A count of 0 takes all keyframes, as does one above their number. A count of 1 leaves a
  // stretch without length, for which repeated returns 0.
  const used = count > 0 ? (fromEnd ? keyframes.slice(-count) : keyframes.slice(0, count)) : keyframes
  return {
    first: used[0]!.time,
    last: used.at(-1)!.time,
    valueAt: (time) => valueAtTime(thisProperty, time),
  }
}

const STEP = 0.001

/** What a loop adds behind the keyframes; after its last round it stays where that ended. */
function repeated({ first, last, valueAt }: Keyed, type: string, time: number, params: ExpressionParams) {
  const length = last - first
  if (!(length > 0) || time <= last) return 0
  const rounds = numberOf(params, 'numLoops', 0)
  // Three rounds of 2 s stop at 5.999999: at exactly 6 the rest would be 0 and the loop would jump
  // to the start of another round.
  const past = rounds > 0 ? Math.min(time - last, rounds * length - STEP / 1000) : time - last
  const round = Math.floor(past / length)
  const rest = past % length
  const end = valueAt(last)
  // Even rounds run backwards, so the first one leaves the last keyframe without a jump: with
  // keyframes at 0 and 2, times 3 and 5 both read at 1.
  if (type === 'pingpong') return valueAt(round % 2 ? first + rest : last - rest) - end
  // For a linear 0 to 100 over 2 s, time 5 gives round 1 and rest 1: 50 - 0 + 100 = 150 on top of
  // the end.
  if (type === 'offset') return valueAt(first + rest) - valueAt(first) + (end - valueAt(first)) * round
  if (type === 'continue') return ((end - valueAt(last - STEP)) / STEP) * past
  return valueAt(first + rest) - end
}

/** With time running backwards, as it does for a loop before the keyframes. */
const turned = ({ first, last, valueAt }: Keyed): Keyed => ({
  first: -last,
  last: -first,
  valueAt: (time) => valueAt(-time),
})

export interface LoopInput {
  params: ExpressionParams
  time: number
  value: number
  duration: number
  context?: ExpressionContext
}

/** Without keyframes a loop is a wave. */
function wave(type: string, along: number, period: number, height: number): number {
  const round = Math.floor(along / period)
  const phase = fraction(along / period)
  const swing = (x: number) => height * Math.sin(2 * Math.PI * x)
  if (type === 'pingpong') return swing(round % 2 ? 1 - phase : phase) * (1 - 0.1 * phase)
  if (type === 'offset') return swing(phase) + 0.5 * round * height
  if (type === 'continue') return along > period ? 0.5 * height * (along - period) : 0
  return swing(phase)
}

/**
 * wave divides by the period, so a 0 gives way to the duration and then to 1. An amplitude of 0
 * stays.
 */
const shapeOf = ({ params, value, duration }: LoopInput) => ({
  type: String(params.loopType || 'cycle'),
  period: numberOf(params, 'cycleDuration', 0) || duration || 1,
  height: numberOf(params, 'amplitude', value || 50),
})

export function loopOut(input: LoopInput): number {
  const { type, period, height } = shapeOf(input)
  const keyed = keyedStretch(input.context, numberOf(input.params, 'numKeyframes', 0), true)
  return keyed ? repeated(keyed, type, input.time, input.params) : wave(type, input.time, period, height)
}

export function loopIn(input: LoopInput): number {
  const { type, period, height } = shapeOf(input)
  const keyed = keyedStretch(input.context, numberOf(input.params, 'numKeyframes', 0), false)
  if (keyed) return repeated(turned(keyed), type === 'offset' ? 'cycle' : type, -input.time, input.params)
  return wave(type === 'pingpong' ? type : 'cycle', input.duration - input.time, period, height)
}
