import { evaluateTimeRemap } from '@/common/keyframes'
import { type EditorState, isRemapped, type Keyframe, type TimelineClip } from '@/common/project'
import { clipWays, curveLengthOf, isSameSpeed, withSourceRange } from '@/common/speed'
import { mediumTime } from '@/common/timeline'
import { placeWithPictures } from './timed'

const PLAYED = [
  'duration',
  'inPoint',
  'outPoint',
  'sourceIn',
  'sourceOut',
  'timeRemap',
  'isReversed',
  'mediaId',
  'url',
  'path',
] as const satisfies (keyof TimelineClip)[]

/** Most clips of a long film only lie elsewhere after an edit, so that is found out first. */
export const isOnlyMoved = (old: TimelineClip, now: TimelineClip) =>
  old === now || (PLAYED.every((name) => old[name] === now[name]) && isSameSpeed(old.speed, now.speed))

const TIMES = ['id', 'start', 'speed', 'reversedMediaPath', ...PLAYED] as const

/** Whether clips lie where they did and play the same, whatever else of them is another. */
export const playAlike = (old: readonly TimelineClip[], now: readonly TimelineClip[]) =>
  old === now ||
  (old.length === now.length &&
    old.every((clip, i) => clip === now[i] || TIMES.every((name) => clip[name] === now[i]![name])))

/** Of thousands of clips that get another colour, none takes others along. */
export const leavesTimes = (before: EditorState, after: EditorState) =>
  before.activeCompositionId === after.activeCompositionId &&
  before.linkedPairs === after.linkedPairs &&
  before.tracks.length === after.tracks.length &&
  before.tracks.every(({ id, clips }, i) => {
    const now = after.tracks[i]!
    return id === now.id && playAlike(clips, now.clips)
  })

type Remap = readonly Keyframe<number>[]

/** Before and behind its keyframes a remap goes on evenly here: what lies there has to come back. */
function remapped(time: number, keyframes: Remap): number {
  const beyond = Math.min(0, time - keyframes[0]!.time) + Math.max(0, time - keyframes.at(-1)!.time)
  return evaluateTimeRemap(time, keyframes) + beyond
}

const STEPS = 30

/** The time between two at which a remap leads to a place that lies on its way. */
function timeBetween([from, to]: [number, number], place: number, keyframes: Remap): number {
  const isRising = evaluateTimeRemap(from, keyframes) <= evaluateTimeRemap(to, keyframes)
  for (let i = 0; i < STEPS; i++) {
    const middle = (from + to) / 2
    if (evaluateTimeRemap(middle, keyframes) < place === isRising) from = middle
    else to = middle
  }
  return to
}

/** All times at which a remap leads to a place: none, one, or several where it goes back. */
function timesOf(place: number, keyframes: Remap): number[] {
  const [first, last] = [keyframes[0]!, keyframes.at(-1)!]
  const times = keyframes.slice(1).flatMap((to, i) => {
    const from = keyframes[i]!
    const isOnWay = Math.min(from.value, to.value) <= place && place <= Math.max(from.value, to.value)
    if (!isOnWay) return []
    return from.value === to.value ? from.time : timeBetween([from.time, to.time], place, keyframes)
  })
  const apart = times.filter((time, i) => i === 0 || time - times[i - 1]! > 1e-6)
  if (apart.length > 0) return apart
  return [place < first.value ? first.time - first.value + place : last.time - last.value + place]
}

/**
 * From times of a clip to the moments of its medium that it shows then, whatever leads it through that, and back to all
 * times at which it shows one.
 */
export function momentsOf(clip: TimelineClip) {
  const keyframes = isRemapped(clip) ? clip.timeRemap.keyframes : null
  const duration = curveLengthOf(clip) ?? clip.duration
  const { toSource, toClip } = clipWays(withSourceRange({ ...clip, duration }))
  const still = clip.freezeSourceTime
  return {
    toMedium: (time: number) =>
      mediumTime(clip, still ?? toSource(keyframes ? remapped(time, keyframes) : time)),
    toTimes(moment: number) {
      if (still !== undefined) return [0, clip.duration]
      const place = toClip(mediumTime(clip, moment))
      return keyframes ? timesOf(place, keyframes) : [place]
    },
  }
}

/** A clip that shows its pictures at other times than before, with what lies on them; `by` is how much later each begins. */
export function onSamePictures(before: TimelineClip, now: TimelineClip, by = 0): TimelineClip {
  if (before.isFreezeFrame) return now
  const [was, is] = [momentsOf(before), momentsOf(now)]
  return placeWithPictures(now, (time) => is.toTimes(was.toMedium(time)).map((one) => one + by))
}
