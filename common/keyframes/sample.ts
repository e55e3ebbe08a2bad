import type { ClipProps, Keyframe, KeyframeMap } from '@/common/project'
import { sharedKeyframeEngine } from './engine'

/** The keyed value of a property at a time inside the clip; never looks at the clip's fixed properties. */
export function keyframeValueAt<Value = number>(
  keyframes: KeyframeMap | null | undefined,
  property: string,
  time: number,
  fallback: Value = 0 as Value,
): Value {
  const list = keyframes?.[property]
  if (!list?.length) return fallback
  return (sharedKeyframeEngine.interpolate(list, time) as Value | null) ?? fallback
}

/** What a clip is set to at a time inside it, keyed or fixed: whoever draws reads all settings as they are now. */
export function propsAt(
  { props, keyframes }: { props?: ClipProps; keyframes?: KeyframeMap },
  time: number,
): ClipProps | undefined {
  const keyed = Object.entries(keyframes ?? {}).flatMap(([name, list]) =>
    list?.length ? [[name, keyframeValueAt(keyframes, name, time, props?.[name])]] : [],
  )
  return keyed.length > 0 ? { ...props, ...Object.fromEntries(keyed) } : props
}

const between = (a: Keyframe<unknown>, b: Keyframe<unknown>, time: number) => {
  const weight = b.time === a.time ? 0 : (time - a.time) / (b.time - a.time)
  return Number(a.value) + (Number(b.value) - Number(a.value)) * weight
}

/** Values in a straight line between keyframes in time order, whatever their easing. */
export function sampleKeyframesLinear(list: readonly Keyframe<unknown>[], time: number): number {
  const first = list[0]
  const last = list.at(-1)
  if (!first || !last) return 0
  if (time <= first.time) return Number(first.value)
  if (time >= last.time) return Number(last.value)
  const next = list.findIndex((keyframe) => keyframe.time >= time)
  return between(list[next - 1]!, list[next]!, time)
}

/** Sounds go straight from keyframe to keyframe, unless one is held. */
export function soundKeyframesAt(list: readonly Keyframe<unknown>[], time: number): number {
  const reached = list.findLast((keyframe) => keyframe.time <= time)
  return reached?.easing === 'hold' ? Number(reached.value) : sampleKeyframesLinear(list, time)
}

/** A property of a sound at a time inside its clip, keyed or fixed. */
export function linearKeyframeValueAt(
  clip: { keyframes?: KeyframeMap; props?: ClipProps },
  property: string,
  time: number,
  fallback: number,
): number {
  const list = clip.keyframes?.[property]
  if (Array.isArray(list) && list.length)
    return soundKeyframesAt(
      list.toSorted((a, b) => a.time - b.time),
      time,
    )
  const fixed = clip.props?.[property]
  return fixed == null || fixed === '' || !Number.isFinite(Number(fixed)) ? fallback : Number(fixed)
}
