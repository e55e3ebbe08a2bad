import { allClips, takeIn } from '@/common/editing'
import type { EditorState, TimelineClip } from '@/common/project'
import { sourceStretch } from '../gestures/source'

/**
 * Where another recording shows the moment with which a clip begins: a recorder that was heard beside both tells it, and
 * so does what a tool has made one of them of.
 */
export function sameMomentIn(
  { tracks, linkedPairs, media }: Pick<EditorState, 'tracks' | 'linkedPairs' | 'media'>,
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
  const { changeOf = { mediaId, from: 0 } } = media.find((item) => item.id === mediaId) ?? {}
  const wanted = takeIn(changeOf, media)
  return (clip) => {
    const take = takeIn(clip, media)
    const filmed = sourceStretch(clip).in + take.begins
    if (take.id === mediaId) return filmed
    if (take.id === wanted.id) return filmed - wanted.begins - changeOf.from
    const found = moments
      .filter(({ picture }) => picture.id === clip.id)
      .flatMap(({ recorder, heard }) =>
        moments
          .filter((one) => one.picture.mediaId === mediaId && one.recorder === recorder)
          .map((one) => ({
            at: one.seen + (heard - one.heard) * one.rate,
            away: Math.abs(heard - one.heard),
          })),
      )
    // The clocks of two devices drift apart.
    return found.toSorted((one, other) => one.away - other.away)[0]?.at
  }
}
