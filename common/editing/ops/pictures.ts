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
  isHeard: boolean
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
      const sounds = clipCarriesAudio(clip, media.get(clip.mediaId ?? '')) && clipAudioOf(clip).volume !== 0
      const whole = leaderOf(clip, parts.length === 0 && isReplaced ? [clip] : parts, isReplaced)
      const isBeside = withSounds.has(clip.id)
      const said = isReplaced && !isBeside ? leaderOf(clip, parts) : whole
      return { ...whole, said, isHeard: isBeside || (isOn && sounds) }
    })
  })
}

/** How far pictures were moved together; null when they weren't. */
export function commonShift(pictures: readonly Leader[]): number | null {
  const [first = 0, ...others] = pictures.map(shiftOf)
  return first !== null && others.every((by) => by !== null && isSameTime(by, first)) ? first : null
}

/** Those of the pictures that a clip really lies over, and the one that has it alone. */
export function picturesUnder(clip: TimelineClip, touched: readonly Leader[]) {
  const [start, end] = [clip.start + CUT_TOLERANCE_S, clipEnd(clip) - CUT_TOLERANCE_S]
  const under = touched.filter(({ from, to }) => start < to && end > from)
  const [one] = under
  return { under, own: one && one.from < start && end < one.to ? one : undefined }
}
