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
  const used = count > 0 ? (fromEnd ? keyframes.slice(-count) : keyframes.slice(0, count)) : keyframes
  return {
    first: used[0]!.time,
    last: used.at(-1)!.time,
    valueAt: (time) => valueAtTime(thisProperty, time),
  }
}

const STEP = 0.001

function repeatAfter({ first, last, valueAt }: Keyed, type: string, time: number): number {
  const length = last - first
  if (!(length > 0) || time <= last) return 0
  const past = time - last
  const round = Math.floor(past / length)
  const rest = past % length
  const end = valueAt(last)
  if (type === 'pingpong') return valueAt(round % 2 ? first + rest : last - rest) - end
  if (type === 'offset') return valueAt(first + rest) - valueAt(first) + (end - valueAt(first)) * round
  if (type === 'continue') return ((end - valueAt(last - STEP)) / STEP) * past
  return valueAt(first + rest) - end
}

function repeatBefore({ first, last, valueAt }: Keyed, type: string, time: number): number {
  const length = last - first
  if (!(length > 0) || time >= first) return 0
  const ahead = first - time
  const round = Math.floor(ahead / length)
  const rest = ahead % length
  const start = valueAt(first)
  if (type === 'pingpong') return valueAt(round % 2 ? last - rest : first + rest) - start
  if (type === 'continue') return (-(valueAt(first + STEP) - start) / STEP) * ahead
  return valueAt(last - rest) - start
}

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

const shapeOf = ({ params, value, duration }: LoopInput) => ({
  type: String(params.loopType || 'cycle'),
  period: numberOf(params, 'cycleDuration', 0) || duration || 1,
  height: numberOf(params, 'amplitude', value || 50),
})

/** How far beyond the keyframes a loop has run; after its last round it stays where that ended. */
function loopedFor(ahead: number, { first, last }: Keyed, params: ExpressionParams): number {
  const rounds = numberOf(params, 'numLoops', 0)
  return rounds > 0 ? Math.min(ahead, rounds * (last - first) - STEP / 1000) : ahead
}

export function loopOut(input: LoopInput): number {
  const { type, period, height } = shapeOf(input)
  const keyed = keyedStretch(input.context, numberOf(input.params, 'numKeyframes', 0), true)
  if (!keyed) return wave(type, input.time, period, height)
  return repeatAfter(keyed, type, keyed.last + loopedFor(input.time - keyed.last, keyed, input.params))
}

export function loopIn(input: LoopInput): number {
  const { type, period, height } = shapeOf(input)
  const keyed = keyedStretch(input.context, numberOf(input.params, 'numKeyframes', 0), false)
  if (keyed)
    return repeatBefore(keyed, type, keyed.first - loopedFor(keyed.first - input.time, keyed, input.params))
  return wave(type === 'pingpong' ? type : 'cycle', input.duration - input.time, period, height)
}
