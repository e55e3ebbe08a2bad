/*
 * Works out a property's value between two keyframes and builds edited copies of keyframe lists.
 * Sampling finds the pair around a time, bends the progress by the earlier one's easing and blends
 * the two values. Curves with handles pass through a cache kept per engine. Most edits find their
 * keyframe by time through one shared tolerance, so times needn't match exactly.
 */
import { getOrMake } from '@/common/basics'
import { applyEasing, between, bezierPointsOf, cubicBezierAt } from '@/common/easing'
import type { BezierHandles, EasingName, Keyframe } from '@/common/project'

type EasingFunction = (progress: number) => number

/**
 * In seconds, and far below a frame, which lasts about 0.033 at 30 fps.
 */
const SAME_TIME = 0.001
/**
 * The curve is symmetrical: it starts and ends softly and passes 0.5 at half the way.
 */
const DEFAULT_CURVE: BezierHandles = { outX: 0.42, outY: 0, inX: 0.58, inY: 1 }

type Frames<Value> = readonly Keyframe<Value>[]
const byTime = (a: { time: number }, b: { time: number }) => a.time - b.time

/**
 * Samples and edits the keyframes of a clip's own properties. The earlier keyframe shapes the way to the next
 * one. Lists are in time order and are never changed in place.
 */
export class KeyframeEngine {
  /**
   * Keyed by the four numbers of a curve. It grows with every new curve until clearCache is
   * called.
   */
  readonly bezierCache = new Map<string, EasingFunction>()

  quantizeToFrame(time: number, fps = 30): number {
    return Math.round(time * fps) / fps
  }

  /**
   * Rounds to the nearest frame, not down: 0.99 at 30 fps is 29.7 and gives frame 30.
   */
  timeToFrame(time: number, fps = 30): number {
    return Math.round(time * fps)
  }

  frameToTime(frame: number, fps = 30): number {
    return frame / fps
  }

  /**
   * Before the first keyframe its value holds, after the last one that one's; only an empty list
   * gives null. The list must be in time order, because the search stops at the first keyframe not
   * before the time.
   */
  interpolate<Value>(list: Frames<Value>, time: number, handles?: BezierHandles): Value | null {
    let previous: Keyframe<Value> | undefined
    let next: Keyframe<Value> | undefined
    for (const keyframe of list) {
      // A keyframe exactly at the time becomes both previous and next. With two at time 1, asking
      // for 1 stops at the first, while 1.5 walks past both and starts from the second.
      if (keyframe.time <= time) previous = keyframe
      if (keyframe.time >= time) {
        next = keyframe
        break
      }
    }
    if (!previous) return next ? next.value : null
    // Past this line the time lies strictly between the two keyframes, so the division below can't
    // be by zero.
    if (!next || previous.time === time || previous.easing === 'hold') return previous.value
    const progress = (time - previous.time) / (next.time - previous.time)
    const eased =
      previous.easing === 'bezier'
        ? this.bezierOf(previous, handles)(progress)
        : applyEasing(progress, previous.easing)
    // Values that can't be blended, such as a number and a text, keep the earlier one until the
    // next keyframe is reached.
    return (between(previous.value, next.value, eased) as Value | undefined) ?? previous.value
  }

  getEasingFunction(name?: string, handles?: BezierHandles): EasingFunction {
    // Stays 0 even at progress 1: the next value takes over only with its own keyframe.
    if (name === 'hold') return () => 0
    if (name !== 'bezier') return (progress) => applyEasing(progress, name)
    return this.bezierOf({}, handles)
  }

  createCubicBezier(x1: number, y1: number, x2: number, y2: number): EasingFunction {
    const key = `${x1},${y1},${x2},${y2}`
    return getOrMake(this.bezierCache, key, () => (progress) => cubicBezierAt([x1, y1, x2, y2], progress))
  }

  addKeyframeQuantized<Value>(
    list: Frames<Value>,
    time: number,
    value: Value,
    easing: EasingName = 'linear',
    fps = 30,
    handles?: BezierHandles,
  ): Keyframe<Value>[] {
    return this.addKeyframe(list, this.quantizeToFrame(time, fps), value, easing, handles)
  }

  addKeyframe<Value>(
    list: Frames<Value>,
    time: number,
    value: Value,
    easing: EasingName = 'linear',
    handles?: BezierHandles,
  ): Keyframe<Value>[] {
    const added: Keyframe<Value> = { time, value, easing, ...(handles && { bezierHandles: handles }) }
    const same = list.findIndex((keyframe) => this.isAt(keyframe, time))
    // The new keyframe replaces the old one whole, so the old id, easing and handles go, and its
    // time becomes the one given.
    if (same >= 0) return list.with(same, added)
    // Inserting before the first later keyframe keeps the order without sorting: 0.5 goes between
    // 0 and 1.
    const later = list.findIndex((keyframe) => keyframe.time > time)
    return list.toSpliced(later < 0 ? list.length : later, 0, added)
  }

  removeKeyframe<Value>(list: Frames<Value>, time: number, tolerance = SAME_TIME): Keyframe<Value>[] {
    return list.filter((keyframe) => Math.abs(keyframe.time - time) > tolerance)
  }

  removeKeyframeById<Value>(list: Frames<Value>, id: string): Keyframe<Value>[] {
    // Keyframes without an id stay.
    return list.filter((keyframe) => keyframe.id !== id)
  }

  getKeyframeAtTime<Value>(list: Frames<Value>, time: number, tolerance = SAME_TIME): Keyframe<Value> | null {
    // Gives the first match in list order, not the nearest, which matters with a wide tolerance.
    return list.find((keyframe) => Math.abs(keyframe.time - time) <= tolerance) ?? null
  }

  hasKeyframeAtTime<Value>(list: Frames<Value>, time: number, tolerance = SAME_TIME): boolean {
    return this.getKeyframeAtTime(list, time, tolerance) !== null
  }

  getPreviousKeyframe<Value>(list: Frames<Value>, time: number): Keyframe<Value> | null {
    // The margin keeps a keyframe at the given time from counting as its own predecessor.
    return list.toSorted(byTime).findLast((keyframe) => keyframe.time < time - SAME_TIME) ?? null
  }

  getNextKeyframe<Value>(list: Frames<Value>, time: number): Keyframe<Value> | null {
    return list.toSorted(byTime).find((keyframe) => keyframe.time > time + SAME_TIME) ?? null
  }

  moveKeyframe<Value>(
    list: Frames<Value>,
    oldTime: number,
    newTime: number,
    fps?: number,
  ): Keyframe<Value>[] {
    const time = fps ? this.quantizeToFrame(newTime, fps) : newTime
    // Sorting in place is fine here because change returns a new array. A keyframe moved onto
    // another doesn't replace it; both stay.
    return this.change(list, oldTime, (keyframe) => ({ ...keyframe, time })).sort(byTime)
  }

  updateKeyframeValue<Value>(list: Frames<Value>, time: number, value: Value): Keyframe<Value>[] {
    return this.change(list, time, (keyframe) => ({ ...keyframe, value }))
  }

  updateKeyframeEasing<Value>(
    list: Frames<Value>,
    time: number,
    easing: EasingName,
    handles?: BezierHandles,
  ): Keyframe<Value>[] {
    return this.change(list, time, (keyframe) => {
      // Other easings shed both forms of handles, and new handles replace both. Choosing bezier
      // without handles keeps whatever curve the keyframe had.
      const { bezierHandles: _, bezierPoints: __, ...plain } = keyframe
      if (easing !== 'bezier') return { ...plain, easing }
      return handles ? { ...plain, easing, bezierHandles: handles } : { ...keyframe, easing }
    })
  }

  clearCache(): void {
    this.bezierCache.clear()
  }

  private isAt(keyframe: { time: number }, time: number) {
    return Math.abs(keyframe.time - time) < SAME_TIME
  }

  private change<Value>(
    list: Frames<Value>,
    time: number,
    edit: (keyframe: Keyframe<Value>) => Keyframe<Value>,
  ): Keyframe<Value>[] {
    // Edits every keyframe within the tolerance; if there is none, the copy holds the same
    // keyframes.
    return list.map((keyframe) => (this.isAt(keyframe, time) ? edit(keyframe) : keyframe))
  }

  private bezierOf(
    keyframe: Pick<Keyframe<unknown>, 'bezierHandles' | 'bezierPoints'>,
    handles: BezierHandles = DEFAULT_CURVE,
  ): EasingFunction {
    // The keyframe's own curve wins over the handles passed in, and those win over the default.
    const points = bezierPointsOf(keyframe) ?? bezierPointsOf({ bezierHandles: handles })!
    return this.createCubicBezier(...points)
  }
}

/** One engine for the page, so that every clip shares the built curves. */
export const sharedKeyframeEngine = new KeyframeEngine()
