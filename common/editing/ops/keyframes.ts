import { defaultTimeRemapKeyframes } from '@/common/keyframes'
import { isSameTime, type Keyframe, type TimelineClip } from '@/common/project'

export const byTime = (a: { time: number }, b: { time: number }) => a.time - b.time

export const setKeyframeAt = <T extends { time: number }>(list: T[] | undefined, entry: T): T[] =>
  [...(list ?? []).filter((other) => !isSameTime(other.time, entry.time)), entry].sort(byTime)

export interface KeyframeTarget {
  keyframeId?: string | null
  keyframeIndex?: number | null
  oldTime?: number
  time?: number
}

/** Position of the meant keyframe, by its id, else its place in the list, else its time; −1 without one. */
export function keyframeIndexOf(list: Keyframe<unknown>[], target: KeyframeTarget): number {
  if (target.keyframeId) return list.findIndex((keyframe) => keyframe.id === target.keyframeId)
  if (target.keyframeIndex != null) return target.keyframeIndex in list ? target.keyframeIndex : -1
  const time = target.oldTime ?? target.time
  return time === undefined ? -1 : list.findIndex((keyframe) => isSameTime(keyframe.time, time))
}

/** "timeRemap" is keyed beside the other properties, and has its ends from the beginning: one alone would be a still. */
export const keyframesOf = (clip: TimelineClip, property: string): Keyframe[] =>
  property === 'timeRemap'
    ? (clip.timeRemap?.keyframes ?? defaultTimeRemapKeyframes(clip.duration))
    : (clip.keyframes?.[property] ?? [])

export function withKeyframes(clip: TimelineClip, property: string, list: Keyframe[]): TimelineClip {
  if (property !== 'timeRemap') return { ...clip, keyframes: { ...clip.keyframes, [property]: list } }
  const keyframes = list as Keyframe<number>[]
  return { ...clip, timeRemap: { enabled: true, ...clip.timeRemap, keyframes } }
}
