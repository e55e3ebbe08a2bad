import { generateId, isNumber, isRecord } from '@/common/basics'
import {
  clipPropertiesOf,
  clipProperty,
  type EasingName,
  type Keyframe,
  type KeyframeMap,
  type TimelineClip,
} from '@/common/project'

const TEXT_KEYFRAME_PROPS: readonly string[] = clipPropertiesOf('place', 'opacity')

const TEXT_KEYFRAME_ALIASES: Readonly<Record<string, string>> = {
  x: 'posX',
  y: 'posY',
  alpha: 'opacity',
  rotate: 'rotation',
  size: 'scale',
}

const EASINGS: readonly EasingName[] = ['linear', 'ease-in', 'ease-out', 'ease-in-out']
const SAME_TIME = 0.001

type Entry = Record<string, unknown>

const numeric = (list: readonly Keyframe[] | undefined) => (list ?? []) as readonly Keyframe<number>[]

/** The value that a move without one starts from. */
function valueBefore(clip: TimelineClip, keys: readonly Keyframe<number>[], property: string, time: number) {
  const key = keys.findLast((candidate) => candidate.time <= time + 1e-6) ?? keys[0]
  const own = clip.props?.[property]
  return key?.value ?? (isNumber(own) ? own : clipProperty(property)!.initial)
}

function lengthOf({ duration, end }: Entry, start: number): number {
  if (isNumber(duration) && duration > 0) return duration
  if (isNumber(end) && end > start) return end - start
  return isNumber(duration) ? duration : 0.5
}

/** The clip's keyframes with those of a request; null when none could be set. */
export function textKeyframes(
  clip: TimelineClip,
  entries: readonly unknown[],
  errors: string[],
): KeyframeMap | null {
  const map: KeyframeMap = { ...clip.keyframes }
  let isChanged = false
  entries.forEach((entry, index) => {
    const given: Entry = isRecord(entry) ? entry : {}
    const name = String(given.property)
    const property = Object.hasOwn(TEXT_KEYFRAME_ALIASES, name) ? TEXT_KEYFRAME_ALIASES[name]! : name
    if (!TEXT_KEYFRAME_PROPS.includes(property)) {
      errors.push(
        `keyframes[${index}]: property "${given.property}" — keyframes take one of ${TEXT_KEYFRAME_PROPS.join(', ')}; words over time go in the separate field text_over_time: [{at, text}, …].`,
      )
      return
    }
    const easing = EASINGS.find((candidate) => candidate === given.easing) ?? 'ease-out'
    const set = (time: number, value: number) => {
      const kept = (map[property] ?? []).filter((key) => Math.abs(key.time - time) > SAME_TIME)
      const key = { id: generateId('kf_txt'), time, value, easing }
      map[property] = [...kept, key].sort((a, b) => a.time - b.time)
      isChanged = true
    }
    if (isNumber(given.time) && isNumber(given.value)) {
      set(Math.max(0, given.time), given.value)
      return
    }
    if (!isNumber(given.to)) {
      errors.push(`keyframes[${index}]: give {time, value} or {to, start, duration} (from is optional).`)
      return
    }
    const start = isNumber(given.start) ? Math.max(0, given.start) : 0
    const from = isNumber(given.from)
      ? given.from
      : valueBefore(clip, numeric(map[property]), property, start)
    set(start, from)
    set(start + Math.max(0.01, lengthOf(given, start)), given.to)
  })
  return isChanged ? map : null
}

export const countKeyframes = (map: KeyframeMap) =>
  Object.fromEntries(
    TEXT_KEYFRAME_PROPS.flatMap((name) => (map[name]?.length ? [[name, map[name].length]] : [])),
  )
