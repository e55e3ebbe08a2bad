import { keptFor, mapValues } from '@/common/basics'
import { isSameSize } from '@/common/geometry'
import {
  type ClipProps,
  isSameTime,
  type Keyframe,
  type TimelineClip,
  type TimeRemap,
} from '@/common/project'
import { knownLooks } from './ownLooks'

export interface Timed {
  time: number
}

/** Changes a list of a clip; `other` is the same list of a second clip, when there is one. */
export type ListChange = <T extends Timed>(list: T[], other?: T[]) => T[]

/** Times count from the clip's start, so they move when the start does. */
export const shiftTimes = <T extends Timed>(list: T[], by: number): T[] =>
  by ? list.map((entry) => ({ ...entry, time: entry.time + by })) : list

/** A part of a clip, changed; the same part of a second clip names what the first one lacks. */
type Change = (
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

/** While a remap is off, its values are times of the clip as well, and move with them. */
const leading = ({ enabled, keyframes }: TimeRemap, by: 1 | -1) =>
  enabled ? keyframes : keyframes.map((entry) => ({ ...entry, value: entry.value + by * entry.time }))

export const changeRemap = (remap: TimeRemap, change: ListChange, other?: TimeRemap): TimeRemap => ({
  ...remap,
  keyframes: leading({ ...remap, keyframes: change(leading(remap, -1), other && leading(other, -1)) }, 1),
})

/** The colours of a shape; a gradient may change with the time. */
const paintOf = (props: ClipProps | undefined, name: 'fill' | 'stroke') =>
  props?.[name] as { gradient?: { keyframes?: Timed[] } } | null | undefined

/**
 * Everything in a clip that has its time there: what is missing here stays behind when the clip is cut or trimmed, and
 * people don't find it with "next keyframe".
 */
const PARTS = {
  properties: ({ keyframes }, change, other) =>
    (keyframes || other?.keyframes) && { keyframes: changeMap(keyframes, change, other?.keyframes) },
  steadiness: ({ props }, change, other) => {
    const steady = props?.stabilizationKeyframes
    if (!steady) return undefined
    const stabilizationKeyframes = changeMap(steady, change, other?.props?.stabilizationKeyframes)
    return { props: { ...props, stabilizationKeyframes } }
  },
  otherFormats: (clip, change, other) => {
    const looks = knownLooks(clip)
    const twins = other ? knownLooks(other) : []
    const changed = looks.map((look) => {
      const twin = twins.find(({ frame }) => isSameSize(frame, look.frame))
      return { ...look, keyframes: changeMap(look.keyframes, change, twin?.keyframes) }
    })
    return looks.length ? { props: { ...clip.props, narrowed: { looks: changed } } } : undefined
  },
  texts: ({ sourceTextKeyframes: texts }, change, other) =>
    texts && { sourceTextKeyframes: change(texts, other?.sourceTextKeyframes) },
  timeRemap: ({ timeRemap }, change, other) =>
    timeRemap && { timeRemap: changeRemap(timeRemap, change, other?.timeRemap) },
  sound: ({ audio }, change, other) => {
    const drawn = (['volumeKeyframes', 'panKeyframes'] as const).filter((name) => audio?.[name])
    const changed = drawn.map((name) => [name, change(audio![name]!, other?.audio?.[name])])
    return changed.length > 0 ? { audio: { ...audio, ...Object.fromEntries(changed) } } : undefined
  },
  effects: ({ effectInstances }, change, other) =>
    effectInstances && {
      effectInstances: effectInstances.map((effect) => {
        const twin = other?.effectInstances?.find(({ instanceId }) => instanceId === effect.instanceId)
        return effect.keyframes || twin?.keyframes
          ? { ...effect, keyframes: changeMap(effect.keyframes, change, twin?.keyframes) }
          : effect
      }),
    },
  masks: ({ bezierMasks }, change, other) =>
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
  pins: ({ puppetPins }, change, other) =>
    puppetPins && {
      puppetPins: puppetPins.map((pin) => {
        const twin = other?.puppetPins?.find(({ id }) => id === pin.id)
        return pin.keyframes ? { ...pin, keyframes: change(pin.keyframes, twin?.keyframes) } : pin
      }),
    },
  paints: ({ props }, change, other) => {
    const paints = (['fill', 'stroke'] as const).flatMap((name) => {
      const paint = paintOf(props, name)
      const moments = paint?.gradient?.keyframes
      if (!moments) return []
      const keyframes = change(moments, paintOf(other?.props, name)?.gradient?.keyframes)
      return [[name, { ...paint, gradient: { ...paint.gradient, keyframes } }]]
    })
    return paints.length ? { props: { ...props, ...Object.fromEntries(paints) } } : undefined
  },
  markers: ({ markers }, change, other) =>
    (markers || other?.markers) && { markers: change(markers ?? [], other?.markers) },
} satisfies Record<string, Change>

/** These nobody has set one by one. */
const UNKEYED: readonly string[] = ['steadiness', 'otherFormats', 'markers'] satisfies (keyof typeof PARTS)[]

/** When something in a clip is keyed, counted from its start; worked out once for as long as the clip stays the same. */
export const keyedTimes = keptFor((clip: TimelineClip): readonly number[] => {
  const times: number[] = []
  const note: ListChange = (list) => {
    for (const { time } of list) times.push(time)
    return list
  }
  for (const [name, part] of Object.entries<Change>(PARTS)) if (!UNKEYED.includes(name)) part(clip, note)
  return times
})

/** Applies one change to everything in a clip that has its time there. */
export function changeTimed(clip: TimelineClip, change: ListChange, other?: TimelineClip): TimelineClip {
  const next = { ...clip }
  for (const part of Object.values<Change>(PARTS)) Object.assign(next, part(next, change, other))
  return next
}

/** These mean something that is seen, at any place of the clip. */
const ON_PICTURES = ['steadiness', 'effects', 'masks', 'pins', 'markers'] satisfies (keyof typeof PARTS)[]

/** A clip that shows its pictures at other times, some more than once, with what lies on them. */
export function placeWithPictures(clip: TimelineClip, timesOf: (time: number) => readonly number[]) {
  const change: ListChange = (list) => {
    const placed = list.flatMap((entry) => {
      // A marker is one place.
      const times =
        'value' in entry || 'vertices' in entry ? timesOf(entry.time) : timesOf(entry.time).slice(0, 1)
      return times.map((time) => ({ ...entry, time }))
    })
    const ordered = placed.toSorted((one, other) => one.time - other.time)
    return ordered.filter(({ time }, i) => i === 0 || !isSameTime(time, ordered[i - 1]!.time))
  }
  const next = { ...clip }
  for (const name of ON_PICTURES) Object.assign(next, (PARTS[name] as Change)(next, change))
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
  const words = captionData?.words?.map((word) => ({
    ...word,
    start: place(word.start),
    end: place(word.end),
  }))
  if (words) next.captionData = { ...captionData, words }
  if (animation?.loop) {
    const placeMs = (ms: number) => place(ms / 1000) * 1000
    const { startMs = 0, endMs } = animation.loop
    const moved = { startMs: placeMs(startMs), ...(endMs !== undefined && { endMs: placeMs(endMs) }) }
    next.animation = { ...animation, loop: { ...animation.loop, ...moved } }
  }
  return next
}

export const placeTimed = (clip: TimelineClip, place: (time: number) => number): TimelineClip =>
  changeTimed(placeSpans(clip, place), (list) => list.map((entry) => ({ ...entry, time: place(entry.time) })))

/** What runs by itself begins with its clip; a piece of that goes on where the whole one was. */
export interface Running {
  /** Seconds for which it ran before the clip begins. */
  headStart?: number
  /** Of the whole clip, whose length gives its pace. */
  length?: number
  stands?: boolean
}

/** Expressions that repeat the clip or its keyframes, or whose code may look at any of them. */
export const READ_CLIP = new Set<unknown>(['loopIn', 'loopOut', 'custom'])

/** The properties that run, and how they hold their clocks. */
const CLOCKS = {
  expressions: 'record',
  textAnimators: 'list',
  modifiers: 'list',
  particleEmitter: 'one',
  wigglePaths: 'one',
  wiggleTransform: 'one',
} as const

/** These run as fast as their clip is long; all others take seconds of their own. */
const PACED: Record<string, (clock: Record<string, unknown>) => boolean> = {
  expressions: ({ type }) => READ_CLIP.has(type),
  textAnimators: ({ rangeSelector, baseValue }) => !!rangeSelector || baseValue == null,
}

/** Properties that pass once over the whole clip; `titleRun` says which part of the way a piece shows. */
const PASSING = [
  'titleMode',
  'rollCrawl',
  'motionPath',
  'textAnimatorPresetId',
  'textAnimator',
  'responsiveTime',
  'contentExpression',
]

/** Whether a title, a shape on its path or a look passes once over the clip. */
export const isPassing = ({ type, props }: TimelineClip): boolean =>
  type === 'effect' || PASSING.some((name) => props?.[name])

/** Changes the clocks of a clip's properties; null where it has none. */
export function changeClocks(
  { props }: TimelineClip,
  change: <Clock extends Running>(clock: Clock) => Clock,
  isOnlyPaced = false,
): ClipProps | null {
  const changed = Object.entries(CLOCKS).flatMap(([name, holds]): [string, unknown][] => {
    const value = props?.[name]
    if (!value) return []
    const next = (clock: Running) => (isOnlyPaced && !PACED[name]?.({ ...clock }) ? clock : change(clock))
    if (holds === 'one') return [[name, next(value as Running)]]
    if (holds === 'list') return Array.isArray(value) ? [[name, value.map(next)]] : []
    return [[name, mapValues(value as Record<string, Running>, next)]]
  })
  return changed.length > 0 ? { ...props, ...Object.fromEntries(changed) } : null
}
