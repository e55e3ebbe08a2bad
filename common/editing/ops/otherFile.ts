import { toLocalMediaUrl } from '@/common/media'
import {
  type EditorState,
  isRemapped,
  type MediaItem,
  sourceRange,
  type TimelineClip,
} from '@/common/project'
import { sourceRangeOf, speedCurveOf } from '@/common/speed'
import { goesAlong } from '../along'
import { mapClipsEverywhere, mapKeeping, withPart } from './find'
import { asOpen, inComposition } from './inComposition'
import { measuredAtPace } from './measured'

export interface OtherFile {
  path: string
  /** How many times as fast as the old one it runs. */
  pace?: number
  /** Its length in seconds, where it may end before what a clip plays backwards begins. */
  end?: number
  /** The copies that were made of it to run backwards, by the places of those of the old one. */
  copies?: Readonly<Record<string, string>>
}

/** What the copy of a clip that runs backwards has to hold, so that it can last as long with another file. */
export function copiedOf(
  { reversedSourceIn: from = 0, reversedSourceOut: to = 0 }: TimelineClip,
  { pace = 1, end = Number.POSITIVE_INFINITY }: Pick<OtherFile, 'pace' | 'end'>,
) {
  const length = Math.max(to - from, (to - from) / pace)
  const last = Math.min(to / pace, end)
  return { from: Math.max(0, last - length), to: last }
}

/**
 * A clip whose medium runs so many times as fast as before: it begins with the same picture and lasts as long. One with
 * a time of its own shows what it showed.
 */
function playing(clip: TimelineClip, file: OtherFile, fps: number): TimelineClip {
  const { pace = 1, copies = {} } = file
  const { speed, freezeSourceTime, originalDuration, reversedSourceIn = 0 } = clip
  const old = clip.isReversed ? clip.reversedMediaPath : null
  const reversedMediaPath = old && copies[old]
  // It goes on playing its old copy, at the times of that.
  if (old && !reversedMediaPath) return clip
  if (pace === 1 && !reversedMediaPath) return clip
  const range = sourceRangeOf(clip)
  const length = range.out - range.in
  const copy = reversedMediaPath ? copiedOf(clip, file) : null
  // Backwards, seconds are counted from the copy's beginning.
  const from = copy ? copy.from + (range.in - reversedSourceIn) / pace : range.in / pace
  const isCurved = speedCurveOf(speed) !== undefined
  const hasOwnTime = isRemapped(clip) || isCurved
  return {
    // At another pace, its place among the cameras is another one.
    ...(pace === 1 ? clip : { ...measuredAtPace(clip, pace, fps), cameraBegan: undefined }),
    ...sourceRange(from, from + (hasOwnTime ? length / pace : length)),
    ...(hasOwnTime && !isCurved && { speed: { ...speed, rate: (speed?.rate || 1) / pace } }),
    ...(freezeSourceTime !== undefined && { freezeSourceTime: freezeSourceTime / pace }),
    ...(originalDuration && { originalDuration: originalDuration / pace }),
    ...(copy && { reversedMediaPath, reversedSourceIn: copy.from, reversedSourceOut: copy.to }),
  }
}

/** A clip that begins and ends in the film as it did, and runs so many times as fast in between. */
function runningAlong(clip: TimelineClip, pace: number): TimelineClip {
  if (clip.isReversed || isRemapped(clip) || speedCurveOf(clip.speed)) return clip
  const { in: from, out: to } = sourceRangeOf(clip)
  const speed = { ...clip.speed, rate: (clip.speed?.rate || 1) * pace }
  return { ...clip, ...sourceRange(from, from + (to - from) * pace), speed }
}

/**
 * Clips carry the address of their medium, so they follow it to its new file, also those that wait to be pasted. In and
 * Out stay at their pictures.
 */
export function followFile(state: EditorState, mediaId: string, file: OtherFile): EditorState {
  const { path, pace = 1 } = file
  const isOther = ({ soundOf }: MediaItem) => pace !== 1 && soundOf?.mediaId === mediaId
  const others = new Set(state.media.filter(isOther).map(({ id }) => id))
  const url = toLocalMediaUrl(path)
  const point = (clip: TimelineClip): TimelineClip => {
    const original = clip.renderedFrom && point(clip.renderedFrom)
    const next = original === clip.renderedFrom ? clip : { ...clip, renderedFrom: original }
    if (others.has(clip.mediaId ?? '')) return runningAlong(next, pace)
    if (clip.mediaId !== mediaId) return next
    return { ...playing(next, file, state.fps), path, url, thumbnail: undefined }
  }
  const media = mapKeeping(state.media, (item) =>
    isOther(item) ? { ...item, soundOf: { ...item.soundOf!, pace: (item.soundOf!.pace ?? 1) * pace } } : item,
  )
  const times = Object.entries((pace !== 1 && state.sourceMarks?.[mediaId]) || {})
  const marks = Object.fromEntries(times.map(([name, time]) => [name, time && time / pace]))
  const marked = times.length > 0 ? withPart(state, 'sourceMarks', { [mediaId]: marks }) : state
  const pointed = mapClipsEverywhere({ ...marked, media }, point)
  const followed = pace === 1 ? pointed : textsAlong(pointed)
  return state.clipboard ? { ...followed, clipboard: state.clipboard.map(point) } : followed

  /** Captions and chapters go with what is said and seen at another time now. */
  function textsAlong(after: EditorState) {
    const before = mapClipsEverywhere(after, (clip) =>
      clip.mediaId === mediaId || others.has(clip.mediaId ?? '') ? runningAlong(clip, 1 / pace) : clip,
    )
    // What was cut away waits for its moment of the medium.
    const waiting = ({ duration, ...clip }: TimelineClip) => {
      const start = clip.mediaId === mediaId ? (clip.start + duration / 2) / pace - duration / 2 : clip.start
      return { ...clip, duration, start }
    }
    return after.compositions.reduce(
      (all, { id }) =>
        inComposition(all, id, (open) => {
          const tracks = open.tracks.map((track) => ({ ...track, unsaid: track.unsaid?.map(waiting) }))
          return goesAlong('hand', asOpen(before, id), { ...open, tracks }, [])
        }),
      after,
    )
  }
}
