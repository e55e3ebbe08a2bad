import { thousandths } from '@/common/basics'
import { CUT_TOLERANCE_S, clipEnd, type EditorState, isMainTrack, type TimelineClip } from '@/common/project'
import { sourceRangeOf } from '@/common/speed'
import { listed } from './input'

type Span = Pick<TimelineClip, 'start' | 'duration'>
type Tracks = Pick<EditorState, 'tracks'>

const MOST_NAMED = 20

const named = (ids: readonly string[]) =>
  listed(ids.slice(0, MOST_NAMED)) + (ids.length > MOST_NAMED ? ` and ${ids.length - MOST_NAMED} more` : '')

const clipsWhere = ({ tracks }: Tracks, isMain: boolean) =>
  tracks.filter((track) => isMainTrack(track) === isMain).flatMap(({ clips }) => clips)

const lieOver = (picture: Span, clip: TimelineClip) =>
  clip.start > picture.start - CUT_TOLERANCE_S && clipEnd(clip) < clipEnd(picture) + CUT_TOLERANCE_S

interface Moved {
  start: number
  duration: number
  by: number
}

const paceOf = (clip: TimelineClip) => {
  const { in: from, out: to } = sourceRangeOf(clip)
  return { from, to, rate: (to - from) / clip.duration }
}

/** What a picture that was cut in two shows behind the cut, where something has come between or went away. */
function movedParts(
  picture: TimelineClip,
  before: readonly TimelineClip[],
  after: readonly TimelineClip[],
): Moved[] {
  const left = after.find(({ id }) => id === picture.id)
  if (!picture.mediaId || picture.type !== 'video' || left?.duration === picture.duration) return []
  const whole = paceOf(picture)
  const known = new Set(before.map(({ id }) => id))
  return after.flatMap((part) => {
    if (known.has(part.id) || part.mediaId !== picture.mediaId || part.type !== picture.type) return []
    const { from, to, rate } = paceOf(part)
    const isPart = from > whole.from - CUT_TOLERANCE_S && to < whole.to + CUT_TOLERANCE_S
    const isCopy = left && from < paceOf(left).to - CUT_TOLERANCE_S
    if (!isPart || isCopy || Math.abs(rate - whole.rate) > 0.001) return []
    const start = picture.start + (from - whole.from) / rate
    return [{ start, duration: part.duration, by: thousandths(part.start - start) }]
  })
}

/** Told of words that were said or written over pictures that were deleted, and now stand over others. */
function ofGonePictures(before: EditorState, after: Tracks): string[] {
  const [pictures, now] = [clipsWhere(before, true), clipsWhere(after, true)]
  const left = new Set(after.tracks.flatMap(({ clips }) => clips.map(({ id }) => id)))
  const known = new Set(pictures.map(({ id }) => id))
  const gone = pictures.filter(({ id }) => !left.has(id))
  // What was only cut goes on under other ids.
  if (gone.length === 0 || now.some(({ id }) => !known.has(id))) return []
  const words = clipsWhere(before, false).filter(
    (clip) => clip.type === 'text' && left.has(clip.id) && gone.some((picture) => lieOver(picture, clip)),
  )
  const ids = words.map(({ id }) => id)
  return ids.length > 0
    ? [
        `${named(ids)} lay over what is gone now and are still there — delete_clip them too, unless the user wants to keep them`,
      ]
    : []
}

/** Told of titles, subtitles and sounds that belong to one picture and stayed where they were when it moved. */
export function leftBehindWarnings(before: EditorState, after: Tracks): string[] {
  const starts = new Map(after.tracks.flatMap(({ clips }) => clips.map(({ id, start }) => [id, start])))
  const [pictures, now] = [clipsWhere(before, true), clipsWhere(after, true)]
  const moved = pictures
    .flatMap((clip): Moved[] => {
      const { id, start, duration } = clip
      const by = thousandths((starts.get(id) ?? start) - start)
      return [{ start, duration, by }, ...movedParts(clip, pictures, now)]
    })
    .filter(({ by }) => Math.abs(by) > CUT_TOLERANCE_S)
  const gone = ofGonePictures(before, after)
  if (moved.length === 0) return gone
  const end = Math.max(...pictures.map(clipEnd))
  /** The last picture leads what comes behind it, such as words at the end. */
  const leads = (picture: Span, clip: TimelineClip) =>
    lieOver(picture, clip) ||
    (Math.abs(clipEnd(picture) - end) < CUT_TOLERANCE_S && clip.start > end - CUT_TOLERANCE_S)
  const left = new Map<number, string[]>()
  // They go with their picture.
  const led = new Set(before.linkedPairs.map(({ audioClipId }) => audioClipId))
  const areMain = new Set(now.map(({ id }) => id))
  for (const clip of clipsWhere(before, false)) {
    if (led.has(clip.id) || areMain.has(clip.id)) continue
    const picture = starts.get(clip.id) === clip.start && moved.find((one) => leads(one, clip))
    if (picture) left.set(picture.by, [...(left.get(picture.by) ?? []), clip.id])
  }
  const stayed = [...left].map(([by, ids]) => {
    // So none meets another on its way.
    const [where, begin] = by < 0 ? ['earlier', 'first'] : ['later', 'last']
    return `${named(ids)} stayed where they were, while the pictures that they lay over or followed begin ${Math.abs(by)}s ${where} now — move_clip them as far, from the ${begin} one on, unless the user wants that`
  })
  return [...gone, ...stayed]
}
