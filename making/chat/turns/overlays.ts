import { pieceOf } from '@/common/editing'
import {
  clipEnd,
  inTimeOrder,
  isMainTrack,
  isPieceOf,
  isSameTime,
  type LinkedPair,
  SAME_TIME_S,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'

/** No sound reaches further below the next picture. */
const MOST_SHARED_S = 2

interface Tracks {
  tracks: TimelineTrack[]
  linkedPairs?: unknown
}

const picturesIn = ({ tracks }: Tracks) => tracks.find(isMainTrack)?.clips ?? []
const pictureAt = (pictures: readonly TimelineClip[], time: number) =>
  pictures.find((picture) => picture.start <= time && time < clipEnd(picture))

/** The pictures that sounds belong to, by these. */
const partnersIn = ({ linkedPairs = [] }: Tracks) =>
  (linkedPairs as LinkedPair[]).map(({ audioClipId, videoClipId }) => [audioClipId, videoClipId] as const)

/** Sounds and titles stay with their pictures, wherever those lie once a turn is taken back. */
export function withPictures(
  tracks: TimelineTrack[],
  { before, after, current }: Record<'before' | 'after' | 'current', Tracks>,
): TimelineTrack[] {
  const starts = [before, after, current].map(
    (state) => new Map(state.tracks.flatMap(({ clips }) => clips.map(({ id, start }) => [id, start]))),
  )
  const [was, , here] = starts
  for (const state of starts.slice(0, 2)) {
    const whole = [...state]
    // The first piece of a clip lies where that did.
    for (const [piece] of [...here!].toSorted(([, one], [, other]) => one - other)) {
      const at = state.has(piece) ? -1 : whole.findIndex(([id]) => isPieceOf(piece, id))
      if (at >= 0) state.set(piece, whole.splice(at, 1)[0]![1])
    }
  }
  const pictures = new Map(picturesIn({ tracks }).map((picture) => [picture.id, picture]))
  const pairs = [before, after, current].flatMap(partnersIn)
  const partners = new Map(pairs.filter(([, picture]) => pictures.has(picture)))
  const place = (clip: TimelineClip, isOverlay: boolean) => {
    const now = here!.get(clip.id)
    const under = () =>
      pictureAt(picturesIn(now === undefined ? before : current), now ?? was!.get(clip.id) ?? 0)?.id
    const picture = pictures.get(partners.get(clip.id) ?? (isOverlay ? under() : undefined) ?? '')
    if (!picture) return clip
    /** How far behind the start of its picture it lay then. */
    const [old, made, left] = starts.map((state) => state.get(clip.id)! - state.get(picture.id)!)
    const moved = isSameTime(old!, left!) ? 0 : old! - made! || 0
    const start = Math.max(0, picture.start + (Number.isNaN(left) ? old! : left! + moved))
    return isSameTime(start, clip.start) ? clip : { ...clip, start }
  }
  /** Of pictures that follow each other anew, one is heard until the next one is. */
  const untilNext = (clip: TimelineClip, at: number, row: TimelineClip[]) => {
    const next = row[at + 1]
    const shared = next && partners.has(clip.id) && partners.has(next.id) ? clipEnd(clip) - next.start : 0
    const isShort = shared > SAME_TIME_S && shared < Math.min(MOST_SHARED_S, clip.duration)
    return isShort ? pieceOf(clip, 0, clip.duration - shared, clip.id) : clip
  }
  return tracks.map((track) => {
    if (isMainTrack(track)) return track
    const clips = inTimeOrder(track.clips.map((clip) => place(clip, track.syncLock === true)))
    return { ...track, clips: clips.map(untilNext) }
  })
}
