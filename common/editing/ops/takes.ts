import { clipEnd, type EditorState, inTimeOrder, SEAM_S, type TimelineClip } from '@/common/project'
import { sourceRangeOf } from '@/common/speed'
import { withEnd } from './edges'
import { mapAllClips } from './find'
import { sourceWaysOf } from './limits'
import { isHeld } from './locks'

type Sound = { clip: TimelineClip; pictureEnd: number }

function ledSounds({ tracks, linkedPairs }: EditorState): Sound[] {
  const pictures = new Map(linkedPairs.map((pair) => [pair.audioClipId, pair.videoClipId]))
  const leading = new Set(pictures.values())
  const ends = new Map<string, number>()
  const led: TimelineClip[] = []
  for (const track of tracks)
    for (const clip of track.clips) {
      if (leading.has(clip.id)) ends.set(clip.id, clipEnd(clip))
      if (pictures.has(clip.id) && !isHeld(track, clip)) led.push(clip)
    }
  return inTimeOrder(led).flatMap((clip) => {
    const pictureEnd = ends.get(pictures.get(clip.id)!)
    return pictureEnd === undefined ? [] : [{ clip, pictureEnd }]
  })
}

const isSameTake = (one: TimelineClip, other: TimelineClip) =>
  (one.mediaId ?? one.url) === (other.mediaId ?? other.url)

/** Whether a voice goes on below another picture until its next piece begins. */
const goesOn = ({ clip, pictureEnd }: Sound, next: TimelineClip) =>
  clipEnd(clip) > pictureEnd + SEAM_S &&
  Math.abs(clipEnd(clip) - next.start) <= SEAM_S &&
  isSameTake(clip, next) &&
  sourceRangeOf(clip).out <= sourceRangeOf(next).in + SEAM_S

/**
 * A voice goes on below a picture that was laid over it. However long that one is afterwards, the voice is heard until
 * its second piece begins, which moves with its own picture: nobody speaks twice at once.
 */
export function takesGoOn(before: EditorState, after: EditorState): EditorState {
  if (before.tracks === after.tracks || !after.linkedPairs.length) return after
  const now = new Map(ledSounds(after).map((sound) => [sound.clip.id, sound]))
  const old = ledSounds(before).filter(({ clip }) => now.has(clip.id))
  const changed = new Map<string, TimelineClip>()
  /** What a picture that turns round leaves of its voice lies there as a piece of its own. */
  const isHeardBetween = (sound: TimelineClip, next: TimelineClip) =>
    [...now.values()].some(
      ({ clip }) =>
        isSameTake(clip, sound) && clip.start >= clipEnd(sound) - SEAM_S && clip.start < next.start - SEAM_S,
    )
  for (const [i, one] of old.entries())
    for (let at = i + 1; at < old.length && old[at]!.clip.start <= clipEnd(one.clip) + SEAM_S; at++) {
      const [{ clip: is, pictureEnd }, next] = [now.get(one.clip.id)!, now.get(old[at]!.clip.id)!.clip]
      if ((is === one.clip && next === old[at]!.clip) || !goesOn(one, old[at]!.clip)) continue
      if (isHeardBetween(is, next)) continue
      const own = Math.max(
        is.duration,
        pictureEnd - is.start,
        sourceWaysOf(is).toClip(sourceRangeOf(next).in),
      )
      const duration = Math.min(next.start - is.start, own)
      if (duration > SEAM_S && Math.abs(duration - is.duration) > SEAM_S)
        changed.set(is.id, withEnd(is, duration))
    }
  return changed.size ? mapAllClips(after, (clip) => changed.get(clip.id) ?? clip) : after
}
