import { thousandths } from '@/common/basics'
import { isCaption } from '@/common/captions'
import {
  CUT_TOLERANCE_S,
  clipEnd,
  type EditorState,
  inTimeOrder,
  isMainTrack,
  type TimelineClip,
} from '@/common/project'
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

/** What a picture that was cut in two or lost its beginning shows behind the cut, where that lies elsewhere now. */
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
    const isOther = part !== left && known.has(part.id)
    if (isOther || part.mediaId !== picture.mediaId || part.type !== picture.type) return []
    const { from, to, rate } = paceOf(part)
    const isPart = from > whole.from - CUT_TOLERANCE_S && to < whole.to + CUT_TOLERANCE_S
    const isCopy = left && part !== left && from < paceOf(left).to - CUT_TOLERANCE_S
    if (!isPart || isCopy || Math.abs(rate - whole.rate) > 0.001) return []
    const start = picture.start + (from - whole.from) / rate
    return [{ start, duration: part.duration, by: thousandths(part.start - start) }]
  })
}

/** Pictures that moved together, as one: captions also lie over the cuts between them. */
function inRuns(moved: readonly Moved[]): Moved[] {
  const runs: Moved[] = []
  for (const picture of moved.toSorted((a, b) => a.start - b.start)) {
    const last = runs.at(-1)
    if (last?.by === picture.by && picture.start < clipEnd(last) + CUT_TOLERANCE_S)
      runs[runs.length - 1] = { ...last, duration: clipEnd(picture) - last.start }
    else runs.push(picture)
  }
  return runs
}

/** Told of clips that can take along all that lies behind them on their track, since that has to go as far. */
function togetherNote({ tracks }: Tracks, ids: readonly string[]): string {
  const meant = new Set(ids)
  const first = tracks.flatMap(({ clips }) => {
    const row = inTimeOrder(clips)
    const rest = row.slice(row.findIndex(({ id }) => meant.has(id)))
    return rest.length > 1 && rest.every(({ id }) => meant.has(id)) ? [rest[0]!.id] : []
  })
  return first.length > 0 ? `, or ${listed(first)} withLater, which takes those behind it along` : ''
}

/** Told where pictures have changed places, since none of what follows them finds its new place free. */
function parkingNotes(left: ReadonlyMap<number, readonly string[]>): string[] {
  const [fewest, ...others] = [...left.values()].toSorted((a, b) => a.length - b.length)
  const isSwap = others.length > 0 && Math.min(...left.keys()) < 0 && Math.max(...left.keys()) > 0
  return isSwap
    ? [
        `they are in each other's way: first move ${named(fewest!)} behind the end of the film, then the others to their places, then these to theirs`,
      ]
    : []
}

/** Words and sounds that lay over pictures that were deleted, and now lie over others. */
function ofGonePictures(before: EditorState, after: Tracks): string[] {
  const [pictures, now] = [clipsWhere(before, true), clipsWhere(after, true)]
  const left = new Set(after.tracks.flatMap(({ clips }) => clips.map(({ id }) => id)))
  const known = new Set(pictures.map(({ id }) => id))
  const gone = pictures.filter(({ id }) => !left.has(id))
  // What was only cut goes on under other ids.
  if (gone.length === 0 || now.some(({ id }) => !known.has(id))) return []
  return clipsWhere(before, false)
    .filter(({ id, type }) => (type === 'text' || type === 'audio') && left.has(id))
    .filter((clip) => gone.some((picture) => lieOver(picture, clip)))
    .map(({ id }) => id)
}

/** Captions can also belong to a voice that speaks over the pictures and goes on as before. */
function voiceNotes({ tracks, linkedPairs }: EditorState, told: ReadonlySet<string>): string[] {
  const clips = tracks.flatMap((track) => track.clips)
  const led = new Set(linkedPairs.map(({ audioClipId }) => audioClipId))
  const captions = clips.filter((clip) => told.has(clip.id) && isCaption(clip))
  const voices = clips.filter(
    (clip) =>
      clip.type === 'audio' &&
      !clip.props?.isDuckable &&
      !led.has(clip.id) &&
      !told.has(clip.id) &&
      // The last one outlasts its words a little.
      captions.some(({ start }) => start > clip.start - CUT_TOLERANCE_S && start < clipEnd(clip)),
  )
  return voices.length > 0
    ? [
        `where somebody speaks in ${listed(voices.map(({ id, title }) => `${id} "${title}"`))}, which plays on as before, leave its captions where they are`,
      ]
    : []
}

interface LeftBehind {
  /** What is to follow its picture. */
  ids: ReadonlySet<string>
  warnings: string[]
}

/** Told of titles, subtitles and sounds that belong to one picture and stayed where they were when it moved. */
export function leftBehind(before: EditorState, after: Tracks): LeftBehind {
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
  const end = Math.max(...pictures.map(clipEnd))
  /** The last picture leads what comes behind it, such as words at the end. */
  const leads = (picture: Span, clip: TimelineClip) =>
    lieOver(picture, clip) ||
    (Math.abs(clipEnd(picture) - end) < CUT_TOLERANCE_S && clip.start > end - CUT_TOLERANCE_S)
  const runs = inRuns(moved)
  const left = new Map<number, string[]>()
  // They go with their picture.
  const led = new Set(before.linkedPairs.map(({ audioClipId }) => audioClipId))
  const areMain = new Set(now.map(({ id }) => id))
  for (const clip of clipsWhere(before, false)) {
    if (led.has(clip.id) || areMain.has(clip.id)) continue
    const over = isCaption(clip) ? runs : moved
    const picture = starts.get(clip.id) === clip.start && over.find((one) => leads(one, clip))
    if (picture) left.set(picture.by, [...(left.get(picture.by) ?? []), clip.id])
  }
  const stayed = [...left].map(([by, ids]) => {
    // So none meets another on its way.
    const [where, begin] = by < 0 ? ['earlier', 'first'] : ['later', 'last']
    return `${named(ids)} stayed where they were, while the pictures that they lay over or followed begin ${Math.abs(by)}s ${where} now — move_clip them as far, from the ${begin} one on${togetherNote(before, ids)}, unless the user wants that`
  })
  const over =
    gone.length > 0 &&
    `${named(gone)} lay over what is gone now and are still there — delete_clip what belongs to it alone, such as its captions or name, and keep a title or music of the whole film`
  const ids = new Set([...left.values()].flat())
  const voices = voiceNotes(before, new Set([...gone, ...ids]))
  return { ids, warnings: [...(over ? [over] : []), ...stayed, ...parkingNotes(left), ...voices] }
}
