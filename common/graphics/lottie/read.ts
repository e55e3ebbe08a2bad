/*
 * Turns stored values into a first value and graphic keys, with readValue as the entrance and
 * readPlace for positions split into x and y. Numeric values become one channel per part, which
 * are merged into keys that then get their spatial tangents back. Outlines and colours are read
 * key by key, with extra keys where the movement between can't be said otherwise. Frames become
 * ticks on the way, and handles that are missing count as linear.
 */
import { simplifyKeyframeIndices } from '@/common/keyframes'
import type { Keyframe } from '@/common/project'
import { TICKS_PER_SECOND } from '@/common/time'
import { framesBetween, MOST_BETWEEN } from '../keys/between'
import { solveEasing } from '../keys/easing'
import { makeKey } from '../keys/key'
import { morphPath } from '../keys/morph'
import type { Way } from '../keys/spatial'
import type { BezierPath, FrameRate, GraphicKey, GraphicValue } from '../model/types'
import { mixColours } from '../path/gradientStops'
import { type AnimatedValue, type Channel, channelsToGraphicKeys, constant } from '../timeline/channels'
import { type Codec, number } from './codecs'
import type { LottieHandle, LottieKeyframe, LottieValue } from './types'
import { evenTangents, isEvenlyPaced, isStraight, placesAlong, UNSEEN } from './ways'

/**
 * Multiplies before dividing and rounds only once, so rates such as 30000/1001 don't drift. Frame
 * 5 at 25/1 gives a fifth of TICKS_PER_SECOND.
 */
export const ticksOf = (frames: number, { num, den }: FrameRate) =>
  Math.round((frames * den * TICKS_PER_SECOND) / num)

const isKeyframe = (entry: unknown): entry is LottieKeyframe =>
  typeof entry === 'object' && entry !== null && 't' in entry

/**
 * Null means a still value. A still list such as [10, 20] is an array as well, so the first entry
 * decides.
 */
const keyframesIn = (stored: LottieValue | undefined): LottieKeyframe[] | null => {
  const list = stored?.k
  if (!Array.isArray(list) || !isKeyframe(list[0])) return null
  const keyframes = (list as LottieKeyframe[]).filter(({ t }) => Number.isFinite(t))
  // Where a keyframe has no start, the end of the one before is taken: after s 0 and e 100, a last
  // keyframe with only a time starts at 100.
  return keyframes.map((keyframe, index) => ({ ...keyframe, s: keyframe.s ?? keyframes[index - 1]?.e }))
}

/**
 * A handle may hold one number for all parts or one for each; a part without its own takes the
 * first. Only a missing handle gives the fallback, while unreadable numbers become 0.
 */
const component = (values: number | number[] | undefined, index: number, fallback: number) =>
  Number(Array.isArray(values) ? (values[index] ?? values[0]) : values) ||
  (values === undefined ? fallback : 0)

const curveOf = ({ o, i }: { o?: LottieHandle; i?: LottieHandle }, index: number) =>
  [
    component(o?.x, index, 0),
    component(o?.y, index, 0),
    component(i?.x, index, 1),
    component(i?.y, index, 1),
  ] as const

/** Each part of a number may have an easing of its own. */
const channelsIn = (keyframes: readonly LottieKeyframe[], codec: Codec, fps: FrameRate): Channel[] => {
  // The first keyframe decides how many parts there are; a part missing in a later one counts as
  // 0.
  const values = keyframes.map(({ s }) => [codec.read(s)].flat() as number[])
  return values[0]!.map((_, index) => {
    const frames = keyframes.map((keyframe, at): Keyframe<number> => {
      const [outX, outY, inX, inY] = curveOf(keyframe, index)
      const frame = { time: ticksOf(keyframe.t, fps) / TICKS_PER_SECOND, value: values[at]![index] ?? 0 }
      if (keyframe.h) return { ...frame, easing: 'hold' }
      if (!keyframe.o && !keyframe.i) return { ...frame, easing: 'linear' }
      return { ...frame, easing: 'bezier', bezierHandles: { outX, outY, inX, inY } }
    })
    return { base: 0, terms: [{ keyframes: frames, factor: 1 }] }
  })
}

/**
 * The handles are cut or filled with zeros to the length of the start, so a third dimension drops
 * out.
 */
const wayOf = (from: GraphicValue, to: GraphicValue, { to: out = [], ti = [] }: LottieKeyframe): Way => {
  const [start, end] = [from, to] as [number[], number[]]
  const part = (handle: number[]) => start.map((_, at) => handle[at] ?? 0)
  return { from: start, to: end, outTangent: part(out), inTangent: part(ti) }
}

/** Bent ways are gone along evenly there. Where handles would change the pace here, places on the way take over. */
function evened(keyframes: readonly LottieKeyframe[], codec: Codec): LottieKeyframe[] {
  // Plain numbers have no way that could bend.
  if (!Array.isArray(codec.read(keyframes[0]?.s))) return [...keyframes]
  return keyframes.flatMap((keyframe, index) => {
    const next = keyframes[index + 1]
    if (!next || keyframe.h || !(keyframe.to || keyframe.ti)) return [keyframe]
    const way = wayOf(codec.read(keyframe.s), codec.read(next.s), keyframe)
    if (isStraight(way) || isEvenlyPaced(way)) return [keyframe]
    const placeAt = placesAlong(way)
    const curve = curveOf(keyframe, 0)
    const span = next.t - keyframe.t
    // At most one place per frame, and never more than MOST_BETWEEN, however long the stretch.
    const count = Math.min(MOST_BETWEEN, Math.ceil(span))
    const places = Array.from({ length: count + 1 }, (_, i) => placeAt(solveEasing(curve, i / count)))
    // Each part is thinned out by itself, and a place stays if any part needs it.
    const kept = way.from.flatMap((_, part) =>
      simplifyKeyframeIndices(
        places.map((place, time) => ({ time, value: place[part]! })),
        UNSEEN / 2,
      ),
    )
    // The last place is left out because the next keyframe stands there. The new ones carry no
    // handles and so run linearly: with a span of 10 from frame 20, place 5 of 10 lands on frame
    // 25.
    return [...new Set(kept)]
      .toSorted((a, b) => a - b)
      .slice(0, -1)
      .map((i) => ({ t: keyframe.t + (span * i) / count, s: places[i]! }))
  })
}

function numericValue(stored: readonly LottieKeyframe[], codec: Codec, fps: FrameRate): AnimatedValue {
  const keyframes = evened(stored, codec)
  const result = channelsToGraphicKeys(channelsIn(keyframes, codec, fps), 0, fps)
  return { ...result, keys: bent(result.keys, keyframes) }
}

/**
 * Only the first part counts, and a direction that isn't stored stays at 0.
 */
const channelIn = (stored: LottieValue | undefined, fps: FrameRate): Channel => {
  const keyframes = keyframesIn(stored)
  return keyframes?.length
    ? channelsIn(keyframes, number, fps)[0]!
    : constant(Number(number.read(stored?.k ?? 0)))
}

/** A place whose two directions move apart from each other. */
export const readPlace = (
  x: LottieValue | undefined,
  y: LottieValue | undefined,
  fps: FrameRate,
): AnimatedValue => channelsToGraphicKeys([channelIn(x, fps), channelIn(y, fps)], 0, fps)

/** The handles of a bent way belong to the keys at its ends; on straight ones they would only change the pace. */
function bent(keys: GraphicKey[], keyframes: readonly LottieKeyframe[]): GraphicKey[] {
  // Keys and keyframes are matched by position, so tangents can only be handed out while their
  // numbers agree.
  if (keys.length !== keyframes.length || !Array.isArray(keys[0]?.v)) return keys
  const ways = keys.slice(1).map((next, index) => wayOf(keys[index]!.v, next.v, keyframes[index]!))
  if (ways.every(isStraight)) return keys
  const tangents = ways.map((way) => (isStraight(way) ? evenTangents(way) : way))
  const none = (keys[0].v as readonly number[]).map(() => 0)
  // Way i leaves key i and arrives at key i + 1; the first key has nothing coming in and the last
  // nothing going out.
  return keys.map((key, index) => {
    const { outTangent = none } = tangents[index] ?? {}
    const { inTangent = none } = tangents[index - 1] ?? {}
    return { ...key, spatial: { outTangent, inTangent } }
  })
}

const between = (a: GraphicValue, b: GraphicValue, p: number): GraphicValue =>
  typeof a === 'object' && 'vertices' in a
    ? morphPath(a, b as BezierPath, p)
    : mixColours(String(a), String(b), p)

/**
 * Handles on the diagonal, as in 0, 0, 1, 1, make time and progress the same.
 */
const isEven = ([x1, y1, x2, y2]: readonly number[]) =>
  Math.abs(x1! - y1!) < 1e-6 && Math.abs(x2! - y2!) < 1e-6

/** Colours jump and outlines change evenly here, so everything else is written down frame by frame. */
function steppedValue(keyframes: readonly LottieKeyframe[], codec: Codec, fps: FrameRate): AnimatedValue {
  const keys: GraphicKey[] = []
  for (const [index, keyframe] of keyframes.entries()) {
    const t = ticksOf(keyframe.t, fps)
    const value = codec.read(keyframe.s)
    const key = makeKey(t, value)
    const next = keyframes[index + 1]
    if (!next || keyframe.h) {
      keys.push(keyframe.h ? { ...key, outInterp: 'hold' } : key)
      continue
    }
    keys.push(key)
    const curve = curveOf(keyframe, 0)
    const end = ticksOf(next.t, fps)
    const to = codec.read(next.s)
    // Outlines already change evenly between two keys, so they need no more of them; colours do
    // even then.
    if (typeof value === 'object' && isEven(curve)) continue
    for (const at of framesBetween(t, end, fps))
      keys.push(makeKey(at, between(value, to, solveEasing(curve, (at - t) / (end - t)))))
  }
  // The first key also gives the value, so there has to be at least one keyframe.
  return { value: keys[0]!.v, keys }
}

/** A value of an animation as one of a graphic; none when the animation doesn't say it. */
export function readValue(
  stored: LottieValue | undefined,
  codec: Codec,
  fps: FrameRate,
): AnimatedValue | null {
  // Only undefined and null count as unsaid; 0 is a value.
  if (stored?.k === undefined || stored.k === null) return null
  const keyframes = keyframesIn(stored)
  if (!keyframes) return { value: codec.read(stored.k), keys: [] }
  return codec.isNumeric ? numericValue(keyframes, codec, fps) : steppedValue(keyframes, codec, fps)
}
