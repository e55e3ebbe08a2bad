/*
 * Turns keyframes of clip properties into keys of a graphic's value. Each number of the value is
 * described as a Channel, which can be added to or multiplied by others before any key is made.
 * The final step moves all times to ticks, joins the key times of the channels and seeks one
 * easing for each stretch between neighbours. Where the channels share none, the stretch gets
 * sampled keys at its frames instead.
 */
import type { Keyframe, TimelineClip } from '@/common/project'
import { secondsToTicks, TICKS_PER_SECOND, ticksToSeconds } from '@/common/time'
import { framesBetween } from '../keys/between'
import { LINEAR_CURVE, solveEasing, valueDistance } from '../keys/easing'
import { makeKey } from '../keys/key'
import { finiteOr } from '../model/checks'
import type { FrameRate, GraphicKey, GraphicValue } from '../model/types'
import { EASE_IN, EASE_OUT, sameCurve, subCurve, type TimelineCurve, timelineEasingCurve } from './curves'

/**
 * The curve describes the way from this key to the next one.
 */
interface TickKey {
  t: number
  v: number
  curve: TimelineCurve
}

/** One number of a graphic's value: what it always is, and what keyframes of a clip add to it. */
export interface Channel {
  base: number
  terms: readonly { keyframes: readonly Keyframe<unknown>[]; factor: number }[]
}

/**
 * A channel without terms never moves; productOf relies on that to spot plain numbers.
 */
export const constant = (base: number): Channel => ({ base, terms: [] })

export const sumOf = (...channels: readonly Channel[]): Channel => ({
  base: channels.reduce((sum, { base }) => sum + base, 0),
  terms: channels.flatMap(({ terms }) => terms),
})

/** The keyframes of a clip's property, else its fixed value. */
export function channelOf(
  clip: Pick<TimelineClip, 'keyframes'>,
  key: string,
  value: number,
  { base = 0, factor = 1 } = {},
): Channel {
  // With keyframes the fixed value is ignored and only base stays fixed. Without them the factor
  // is applied at once: a value of 80 with factor 0.5 becomes a base of 40.
  const keyframes = clip.keyframes?.[key]
  return keyframes?.length ? { base, terms: [{ keyframes, factor }] } : constant(base + value * factor)
}

/**
 * Base and factors are all scaled, because the channel's value is their sum; this keeps keyframes
 * and easings as they are.
 */
const scaled = ({ base, terms }: Channel, by: number): Channel => ({
  base: base * by,
  terms: terms.map(({ keyframes, factor }) => ({ keyframes, factor: factor * by })),
})

/** One value times another; where both are keyed, with a keyframe at each frame. */
export function productOf(a: Channel, b: Channel, fps: FrameRate): Channel {
  // If one side is a plain number, the other keeps its own keyframes and easings, and no sampling
  // is needed.
  if (a.terms.length === 0) return scaled(b, a.base)
  if (b.terms.length === 0) return scaled(a, b.base)
  // Ticks count from the clip's start here, as the new keyframes must stay relative to it;
  // channelsToGraphicKeys adds the start later.
  const both = [a, b].map(tickedAt(0))
  const keyed = both.flatMap(({ terms }) => terms.flatMap(({ keys }) => keys.map(({ t }) => t)))
  const [start, end] = [Math.min(...keyed), Math.max(...keyed)]
  // The set drops times that both sides share. It isn't in order, which is fine because
  // timelineKeysToTicks sorts.
  const times = new Set([...keyed, ...framesBetween(start, end, fps)])
  // These keyframes carry no easing and so run straight from one to the next, which is why the
  // frames in between are needed.
  const keyframes = [...times].map((t) => ({
    time: ticksToSeconds(t),
    value: both.reduce((product, channel) => product * valueAt(channel, t), 1),
  }))
  return { base: 0, terms: [{ keyframes, factor: 1 }] }
}

function timelineKeysToTicks(keyframes: readonly Keyframe<unknown>[], startTick: number): TickKey[] {
  // Sorting makes a copy, so the clip's own list keeps its order.
  const sorted = keyframes.toSorted((a, b) => a.time - b.time)
  return sorted.flatMap((keyframe, index): TickKey[] => {
    const t = startTick + secondsToTicks(keyframe.time)
    const v = finiteOr(keyframe.value, 0)
    const next = sorted[index + 1]
    // An ease-in-out is two parabolas, which no single curve of four handles draws, so a key is
    // put in the middle. From 0 at tick 0 to 100 at tick 1000, that is 50 at tick 500. The last
    // keyframe leads nowhere and stays one key.
    if (keyframe.easing !== 'ease-in-out' || !next) return [{ t, v, curve: timelineEasingCurve(keyframe) }]
    const end = startTick + secondsToTicks(next.time)
    return [
      { t, v, curve: EASE_IN },
      { t: Math.round((t + end) / 2), v: (v + finiteOr(next.value, 0)) / 2, curve: EASE_OUT },
    ]
  })
}

interface TickTerm {
  keys: TickKey[]
  factor: number
}

interface TickChannel {
  base: number
  terms: TickTerm[]
}

/**
 * Terms without keys are dropped, as termValueAt takes for granted that there is a first one.
 */
const tickedAt =
  (startTick: number) =>
  ({ base, terms }: Channel): TickChannel => ({
    base,
    terms: terms
      .map(({ keyframes, factor }) => ({ keys: timelineKeysToTicks(keyframes, startTick), factor }))
      .filter(({ keys }) => keys.length > 0),
  })

/**
 * Gives -1 before the first key, and the later one where several keys share a time.
 */
const lastAt = (keys: readonly TickKey[], t: number) => keys.findLastIndex((key) => key.t <= t)

/**
 * Holds the first value before the first key and the last value after the last. Between 10 at tick
 * 0 and 20 at tick 100, a linear curve gives 12.5 at tick 25, and the factor is applied to that.
 */
function termValueAt({ keys, factor }: TickTerm, t: number): number {
  const index = lastAt(keys, t)
  const a = keys[Math.max(0, index)]!
  const b = keys[index + 1]
  if (index < 0 || !b || a.curve === 'hold' || b.t <= a.t) return a.v * factor
  return (a.v + (b.v - a.v) * solveEasing(a.curve, (t - a.t) / (b.t - a.t))) * factor
}

const valueAt = ({ base, terms }: TickChannel, t: number) =>
  terms.reduce((sum, term) => sum + termValueAt(term, t), base)

/** How a term moves between two times without a keyframe in between. */
function termCurve({ keys }: TickTerm, t0: number, t1: number): TimelineCurve | 'still' | 'bake' {
  // t0 and t1 are neighbours among the key times of all channels, so the term has no key of its
  // own strictly between them.
  const index = lastAt(keys, t0)
  const a = keys[index]
  const b = keys[index + 1]
  if (!a || !b || a.v === b.v) return 'still'
  // A held value changes only on reaching the next key. If t1 comes earlier, nothing moves in this
  // stretch.
  if (a.curve === 'hold') return t1 < b.t ? 'still' : 'hold'
  const duration = b.t - a.t
  // Another channel's keys may cut this way into parts. For keys at 0 and 200, the stretch from 50
  // to 100 is the part from 0.25 to 0.5 of the curve.
  return subCurve(a.curve, (t0 - a.t) / duration, (t1 - a.t) / duration) ?? 'bake'
}

/** The one easing that everything follows between two times; "bake" where there is none. */
function segmentCurve(channels: readonly TickChannel[], t0: number, t1: number): TimelineCurve | 'bake' {
  let shared: TimelineCurve | undefined
  for (const { terms } of channels) {
    // Terms that stand still fit any easing, so only the moving ones have a say.
    const moving = terms.map((term) => termCurve(term, t0, t1)).filter((curve) => curve !== 'still')
    const [curve] = moving
    if (curve === undefined) continue
    // Two moving terms in one channel are sampled even if their curves agree.
    if (moving.length > 1 || curve === 'bake') return 'bake'
    if (shared !== undefined && !sameCurve(shared, curve)) return 'bake'
    shared = curve
  }
  // Where nothing moves, any easing would do and the linear one needs no handles.
  return shared ?? LINEAR_CURVE
}

/** Below this share of the way a handle has no direction that a speed could give. */
const LEAST_HANDLE = 1e-4

/** Two neighbouring keys with the ease that draws a curve between them. */
function easeBetween(
  a: GraphicKey,
  b: GraphicKey,
  [x1, y1, x2, y2]: readonly number[],
): [GraphicKey, GraphicKey] {
  // Average speed in units per second, by which the slopes of the handles are scaled. For EASE_IN
  // from 0 to 100 in two seconds it is 50: the way out has speed 0, the way in (2/3) / (1/3) × 50
  // = 100.
  const speed = valueDistance(a.v, b.v) / ((b.t - a.t) / TICKS_PER_SECOND)
  // The lower bound keeps the divisions below from dividing by zero when a handle sits right on
  // its key.
  const leave = Math.max(LEAST_HANDLE, x1!)
  const arrive = Math.max(LEAST_HANDLE, 1 - x2!)
  return [
    { ...a, outInterp: 'bezier', easeOut: { influence: leave * 100, speed: (y1! / leave) * speed } },
    { ...b, inInterp: 'bezier', easeIn: { influence: arrive * 100, speed: ((1 - y2!) / arrive) * speed } },
  ]
}

export interface AnimatedValue {
  value: GraphicValue
  keys: GraphicKey[]
}

/** Keyframes of a clip as one animated value of a graphic; what no single easing describes is sampled. */
export function channelsToGraphicKeys(
  channels: readonly Channel[],
  startTick: number,
  fps: FrameRate,
): AnimatedValue {
  const ticked = channels.map(tickedAt(startTick))
  const sample = (t: number): GraphicValue => {
    const values = ticked.map((channel) => valueAt(channel, t))
    // One channel gives a bare number, several give an array in the order of the channels.
    return values.length === 1 ? values[0]! : values
  }
  const times = [
    ...new Set(ticked.flatMap(({ terms }) => terms.flatMap(({ keys }) => keys.map(({ t }) => t)))),
  ]
  times.sort((a, b) => a - b)
  // Without any keyframes this list is empty, the loop doesn't run, and only the value is
  // returned.
  const keys = times.slice(0, 1).map((t) => makeKey(t, sample(t)))
  for (const [index, t1] of times.slice(1).entries()) {
    // The loop skips the first time, so the same index in the full list points to the time just
    // before t1.
    const t0 = times[index]!
    const curve = segmentCurve(ticked, t0, t1)
    if (curve === 'bake') {
      for (const t of framesBetween(t0, t1, fps)) keys.push(makeKey(t, sample(t)))
    }
    // Read after the sampling, so it is the newest key. It is replaced rather than changed,
    // because its outgoing side is known only now, while its incoming side from the stretch before
    // must stay.
    const last = keys.at(-1)!
    const next = makeKey(t1, sample(t1))
    if (curve === 'hold') keys.splice(-1, 1, { ...last, outInterp: 'hold' }, next)
    else if (curve === 'bake' || sameCurve(curve, LINEAR_CURVE)) keys.push(next)
    else keys.splice(-1, 1, ...easeBetween(last, next, curve))
  }
  // The value outside the keys is the one at the clip's start.
  return { value: sample(startTick), keys }
}
