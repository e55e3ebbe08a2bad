import { thousandths } from '@/common/basics'
import { CUT_TOLERANCE_S, clipEnd, type EditorState, isMainTrack, type TimelineClip } from '@/common/project'
import { listed } from './input'

type Tracks = Pick<EditorState, 'tracks'>

const MOST_NAMED = 20

const clipsWhere = ({ tracks }: Tracks, isMain: boolean) =>
  tracks.filter((track) => isMainTrack(track) === isMain).flatMap(({ clips }) => clips)

const lieOver = (picture: TimelineClip, clip: TimelineClip) =>
  clip.start > picture.start - CUT_TOLERANCE_S && clipEnd(clip) < clipEnd(picture) + CUT_TOLERANCE_S

/** Told of titles, subtitles and sounds that belong to one picture and stayed where they were when it moved. */
export function leftBehindWarnings(before: EditorState, after: Tracks): string[] {
  const starts = new Map(after.tracks.flatMap(({ clips }) => clips.map(({ id, start }) => [id, start])))
  const movedBy = ({ id, start }: TimelineClip) => thousandths((starts.get(id) ?? start) - start)
  const moved = clipsWhere(before, true).filter((clip) => Math.abs(movedBy(clip)) > CUT_TOLERANCE_S)
  if (moved.length === 0) return []
  const end = Math.max(...clipsWhere(before, true).map(clipEnd))
  /** The last picture leads what comes behind it, such as words at the end. */
  const leads = (picture: TimelineClip, clip: TimelineClip) =>
    lieOver(picture, clip) || (clipEnd(picture) === end && clip.start > end - CUT_TOLERANCE_S)
  const left = new Map<number, string[]>()
  // They go with their picture.
  const led = new Set(before.linkedPairs.map(({ audioClipId }) => audioClipId))
  const areMain = new Set(clipsWhere(after, true).map(({ id }) => id))
  for (const clip of clipsWhere(before, false)) {
    if (led.has(clip.id) || areMain.has(clip.id)) continue
    const picture = starts.get(clip.id) === clip.start && moved.find((one) => leads(one, clip))
    if (picture) left.set(movedBy(picture), [...(left.get(movedBy(picture)) ?? []), clip.id])
  }
  return [...left].map(([by, ids]) => {
    const named = listed(ids.slice(0, MOST_NAMED))
    const more = ids.length > MOST_NAMED ? ` and ${ids.length - MOST_NAMED} more` : ''
    // So none meets another on its way.
    const [where, begin] = by < 0 ? ['earlier', 'first'] : ['later', 'last']
    return `${named}${more} stayed where they were, while the pictures that they lay over or followed begin ${Math.abs(by)}s ${where} now — move_clip them as far, from the ${begin} one on, unless the user wants that`
  })
}
