import type { ClipProps, Keyframe, TimelineClip } from '@/common/project'

export interface Timed {
  time: number
}

/** Changes a list of a clip; `other` is the same list of a second clip, when there is one. */
export type ListChange = <T extends Timed>(list: T[], other?: T[]) => T[]

/** Times count from the clip's start, so they move when the start does. */
export const shiftTimes = <T extends Timed>(list: T[], by: number): T[] =>
  by ? list.map((entry) => ({ ...entry, time: entry.time + by })) : list

/** A part of a clip, changed; the same part of a second clip names what the first one lacks. */
type Part = (
  clip: TimelineClip,
  change: ListChange,
  other?: TimelineClip,
) => Partial<TimelineClip> | undefined

type Lists = Record<string, Keyframe<unknown>[] | undefined>

function changeMap<T extends Lists>(map: T | undefined, change: ListChange, other?: Lists): T {
  const names = new Set([...Object.keys(map ?? {}), ...Object.keys(other ?? {})])
  const changed = [...names].map((name) => [name, change(map?.[name] ?? [], other?.[name])])
  return Object.fromEntries(changed)
}

/** The colours of a shape; a gradient may change with the time. */
const paintOf = (props: ClipProps | undefined, name: 'fill' | 'stroke') =>
  props?.[name] as { gradient?: { keyframes?: Timed[] } } | null | undefined

/** Everything in a clip that has its time there: what is missing here stays behind when the clip is cut or trimmed. */
const PARTS: Part[] = [
  ({ keyframes }, change, other) =>
    (keyframes || other?.keyframes) && { keyframes: changeMap(keyframes, change, other?.keyframes) },
  ({ props }, change, other) => {
    const steady = props?.stabilizationKeyframes
    if (!steady) return undefined
    const stabilizationKeyframes = changeMap(steady, change, other?.props?.stabilizationKeyframes)
    return { props: { ...props, stabilizationKeyframes } }
  },
  ({ sourceTextKeyframes: texts }, change, other) =>
    texts && { sourceTextKeyframes: change(texts, other?.sourceTextKeyframes) },
  ({ timeRemap }, change, other) =>
    timeRemap && {
      timeRemap: { ...timeRemap, keyframes: change(timeRemap.keyframes, other?.timeRemap?.keyframes) },
    },
  ({ audio }, change, other) => {
    if (!audio?.volumeKeyframes && !audio?.panKeyframes) return undefined
    const { volumeKeyframes: volume, panKeyframes: pan } = audio
    return {
      audio: {
        ...audio,
        ...(volume && { volumeKeyframes: change(volume, other?.audio?.volumeKeyframes) }),
        ...(pan && { panKeyframes: change(pan, other?.audio?.panKeyframes) }),
      },
    }
  },
  ({ effectInstances }, change, other) =>
    effectInstances && {
      effectInstances: effectInstances.map((effect) => {
        const twin = other?.effectInstances?.find(({ instanceId }) => instanceId === effect.instanceId)
        return effect.keyframes || twin?.keyframes
          ? { ...effect, keyframes: changeMap(effect.keyframes, change, twin?.keyframes) }
          : effect
      }),
    },
  ({ bezierMasks }, change, other) =>
    bezierMasks && {
      bezierMasks: bezierMasks.map((mask) => {
        const twin = other?.bezierMasks?.find(({ id }) => id === mask.id)
        const { vertices } = mask.keyframes ?? {}
        return vertices
          ? {
              ...mask,
              keyframes: { ...mask.keyframes, vertices: change(vertices, twin?.keyframes?.vertices) },
            }
          : mask
      }),
    },
  ({ puppetPins }, change, other) =>
    puppetPins && {
      puppetPins: puppetPins.map((pin) => {
        const twin = other?.puppetPins?.find(({ id }) => id === pin.id)
        return pin.keyframes ? { ...pin, keyframes: change(pin.keyframes, twin?.keyframes) } : pin
      }),
    },
  ({ props }, change, other) => {
    const paints = (['fill', 'stroke'] as const).flatMap((name) => {
      const paint = paintOf(props, name)
      const moments = paint?.gradient?.keyframes
      if (!moments) return []
      const keyframes = change(moments, paintOf(other?.props, name)?.gradient?.keyframes)
      return [[name, { ...paint, gradient: { ...paint.gradient, keyframes } }]]
    })
    return paints.length ? { props: { ...props, ...Object.fromEntries(paints) } } : undefined
  },
  ({ markers }, change, other) =>
    (markers || other?.markers) && { markers: change(markers ?? [], other?.markers) },
]

/** Applies one change to everything in a clip that has its time there. */
export function changeTimed(clip: TimelineClip, change: ListChange, other?: TimelineClip): TimelineClip {
  const next = { ...clip }
  for (const part of PARTS) Object.assign(next, part(next, change, other))
  return next
}

/** Puts what else counts from the clip's start at other times: the words of a caption or title, the stretch of a loop. */
export function placeSpans(clip: TimelineClip, place: (time: number) => number): TimelineClip {
  const { captionData, animation, props } = clip
  const next = { ...clip }
  const { wordTimes, wordActive } = (props ?? {}) as {
    wordTimes?: number[] | null
    wordActive?: { times?: number[] } | null
  }
  if (wordTimes) next.props = { ...next.props, wordTimes: wordTimes.map(place) }
  if (wordActive?.times)
    next.props = { ...next.props, wordActive: { ...wordActive, times: wordActive.times.map(place) } }
  if (captionData?.words) {
    const words = captionData.words.map((word) => ({
      ...word,
      start: place(word.start),
      end: place(word.end),
    }))
    next.captionData = { ...captionData, words }
  }
  if (animation?.loop) {
    const placeMs = (ms: number) => place(ms / 1000) * 1000
    const { startMs = 0, endMs } = animation.loop
    const moved = { startMs: placeMs(startMs), ...(endMs !== undefined && { endMs: placeMs(endMs) }) }
    next.animation = { ...animation, loop: { ...animation.loop, ...moved } }
  }
  return next
}

/** Puts everything in a clip at other times. */
export const placeTimed = (clip: TimelineClip, place: (time: number) => number): TimelineClip =>
  changeTimed(placeSpans(clip, place), (list) => list.map((entry) => ({ ...entry, time: place(entry.time) })))
