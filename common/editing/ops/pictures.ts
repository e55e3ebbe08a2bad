import { clipAudioOf, clipCarriesAudio, isTrackAudible } from '@/common/audio'
import {
  CUT_TOLERANCE_S,
  clipEnd,
  type EditorState,
  isMainTrack,
  isSameTime,
  type TimelineClip,
} from '@/common/project'
import { allClips } from './find'
import { type Leader, leaderOf, shiftOf } from './leaders'

interface Picture extends Leader {
  /** Captions over a silent one say the words of a voice beside it. */
  isHeard(): boolean
  /** What of its words is left. */
  said: Leader
}

/** The pictures of the film, with what an edit has left of them. */
export function picturesIn(before: EditorState, after: EditorState): Picture[] {
  const { tracks, trackControls, linkedPairs } = before
  const media = new Map(before.media.map((item) => [item.id, item]))
  const withSounds = new Set(linkedPairs.map(({ videoClipId }) => videoClipId))
  const known = new Set(allClips(tracks).map(({ id }) => id))
  const now = new Map(allClips(after.tracks).map((clip) => [clip.id, clip]))
  const added = [...now.values()].filter(({ id }) => !known.has(id))
  const isPieceOf = (clip: TimelineClip, { id }: TimelineClip) => clip.id.startsWith(`${id}_`)
  return tracks.filter(isMainTrack).flatMap((track) => {
    const isOn = isTrackAudible(track, tracks, trackControls)
    // Where others took the place of a picture, what lay over it stays, and so do words that are heard beside it.
    const isReplaced = added.some((clip) => !track.clips.some((old) => isPieceOf(clip, old)))
    return track.clips.map((clip) => {
      const same = now.get(clip.id)
      const parts = same ? [same] : added.filter((one) => isPieceOf(one, clip) && !one.isFreezeFrame)
      const sounds = () =>
        clipCarriesAudio(clip, media.get(clip.mediaId ?? '')) && clipAudioOf(clip).volume !== 0
      const whole = leaderOf(clip, parts.length === 0 && isReplaced ? [clip] : parts, isReplaced)
      const isBeside = withSounds.has(clip.id)
      const said = isReplaced && !isBeside ? leaderOf(clip, parts) : whole
      return { ...whole, said, isHeard: () => isBeside || (isOn && sounds()) }
    })
  })
}

/** How far pictures were moved together; null when they weren't. */
export function commonShift(pictures: readonly Leader[]): number | null {
  const [first = 0, ...others] = pictures.map(shiftOf)
  return first !== null && others.every((by) => by !== null && isSameTime(by, first)) ? first : null
}

export const coversAll = (clip: TimelineClip, { from, to }: Leader) =>
  isSameTime(clip.start, from) && isSameTime(clipEnd(clip), to)

/** So far words reach over a cut without a thought for the other picture. */
const WORDS_REACH_S = 1

/** Those of the pictures that a clip really lies over, and the one that has it alone. */
export function picturesUnder(clip: TimelineClip, touched: readonly Leader[], isWords: boolean) {
  const reach = isWords ? Math.min(WORDS_REACH_S, clip.duration / 4) : CUT_TOLERANCE_S
  const [start, end] = [clip.start + reach, clipEnd(clip) - reach]
  const under = touched.filter(({ from, to }) => start < to && end > from)
  const [one, last] = [under[0], under.at(-1)]
  if (!one || !last || (one.from <= start && end <= one.to)) return { under, own: one }
  // Of several, such as the halves of one that was cut, it has the only one that is left.
  const all = { from: one.from, to: last.to, left: under.flatMap(({ left }) => left) }
  return { under, own: all.left.length === 1 && coversAll(clip, all) ? all : undefined }
}

/** How far the cut was moved that a clip lies over; null where there is none now, or most of it lay over what is gone. */
export function shiftOfCut(clip: TimelineClip, [one, other, ...more]: readonly Leader[]): number | null {
  if (!one || !other || more.length > 0 || clip.start <= one.from || clipEnd(clip) >= other.to) return null
  const [ahead, behind] = [one.left.at(-1)?.now, other.left[0]?.now]
  const [before, after] = [other.from - clip.start, clipEnd(clip) - other.from]
  if (ahead && behind) return isSameTime(clipEnd(ahead), behind.start) ? behind.start - other.from : null
  if (ahead && before > after - CUT_TOLERANCE_S) return clipEnd(ahead) - one.to
  return behind && after > before - CUT_TOLERANCE_S ? behind.start - other.from : null
}
