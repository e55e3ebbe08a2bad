import { pieceOf } from '@/common/editing'
import {
  clipEnd,
  clipsById,
  inTimeOrder,
  isMainTrack,
  isSameTime,
  type LinkedPair,
  SAME_TIME_S,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { sourceRangeOf } from '@/common/speed'
import { paceOf } from './clips'

/** No sound reaches further below the next picture. */
const MOST_SHARED_S = 2

/** How much later its source a sound plays than its picture, at the same time. */
const apart = (sound: TimelineClip, picture: TimelineClip) =>
  sourceRangeOf(sound).in - sourceRangeOf(picture).in - (sound.start - picture.start) / paceOf(sound)

const behind = (clip: TimelineClip, picture: TimelineClip) => clip.start - picture.start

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
  const states = [before, after, current].map((state) => clipsById(state.tracks))
  const [was, , here] = states
  const pictures = new Map(picturesIn({ tracks }).map((picture) => [picture.id, picture]))
  const pairs = [before, after, current].flatMap(partnersIn)
  const partners = new Map(pairs.filter(([, picture]) => pictures.has(picture)))
  /** How a clip lay beside its picture, without what the turn has changed of that. */
  function besides(clip: TimelineClip, picture: TimelineClip, lag: typeof behind): number | undefined {
    const [old, made, left] = states.map((state) => {
      const [one, other] = [state.get(clip.id), state.get(picture.id)]
      return one && other && lag(one, other)
    })
    const isOfTurn = made !== undefined && left !== undefined && isSameTime(made, left)
    return isOfTurn ? (old ?? left) : (left ?? old)
  }
  const place = (clip: TimelineClip, isOverlay: boolean): TimelineClip => {
    const partner = partners.get(clip.id)
    const now = here!.get(clip.id)
    const under = () =>
      pictureAt(picturesIn(now ? current : before), (now ?? was!.get(clip.id))?.start ?? 0)?.id
    const picture = pictures.get(partner ?? (isOverlay ? under() : undefined) ?? '')
    const lag = picture && besides(clip, picture, partner ? apart : behind)
    if (lag === undefined) return clip
    const start = partner ? clip.start + (apart(clip, picture!) - lag) * paceOf(clip) : picture!.start + lag
    if (isSameTime(start, clip.start)) return clip
    const isBefore = partner !== undefined && start < 0 && -start < clip.duration
    const moved = { ...clip, start: isBefore ? start : Math.max(0, start) }
    return isBefore ? pieceOf(moved, -start, clip.duration, clip.id) : moved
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
