import { allClips } from '@/common/editing'
import type { EditorState, TimelineClip } from '@/common/project'
import { sourceStretch } from '../gestures/source'

/**
 * Where another recording shows the moment with which a clip begins: a recorder that was heard beside both tells it, and
 * a file that a tool has made of that recording knows it.
 */
export function sameMomentIn(
  { tracks, linkedPairs }: Pick<EditorState, 'tracks' | 'linkedPairs'>,
  mediaId: string,
): (clip: TimelineClip) => number | undefined {
  const clips = new Map(allClips(tracks).map((clip) => [clip.id, clip]))
  const moments = linkedPairs.flatMap(({ videoClipId, audioClipId }) => {
    const picture = clips.get(videoClipId)
    const sound = clips.get(audioClipId)
    if (!picture || !sound || sound.mediaId === picture.mediaId) return []
    const seen = sourceStretch(picture)
    const heard = sourceStretch(sound)
    const at = heard.toSource(picture.start - sound.start)
    return [{ picture, recorder: sound.mediaId, seen: seen.in, heard: at, rate: seen.rate / heard.rate }]
  })
  const known = moments.filter(({ picture }) => picture.mediaId === mediaId)
  return (clip) => {
    const { id, takeOf, takeFrom } = clip
    if (takeOf === mediaId && takeFrom !== undefined) return sourceStretch(clip).in + takeFrom
    const found = moments
      .filter(({ picture }) => picture.id === id)
      .flatMap(({ recorder, heard }) =>
        known
          .filter((one) => one.recorder === recorder)
          .map((one) => ({
            at: one.seen + (heard - one.heard) * one.rate,
            away: Math.abs(heard - one.heard),
          })),
      )
    // The clocks of two devices drift apart.
    return found.toSorted((one, other) => one.away - other.away)[0]?.at
  }
}
