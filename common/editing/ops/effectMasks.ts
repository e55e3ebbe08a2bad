import type { EditorState, TimelineClip } from '@/common/project'
import { mapKeeping, withClips } from './find'

const namedIn = ({ effectInstances = [] }: TimelineClip) =>
  new Set(effectInstances.flatMap(({ maskIds }) => maskIds ?? []))

/** The clip whose masks go on cutting nothing that told where an effect acts. */
function withFreedMasks(clip: TimelineClip, was: TimelineClip): TimelineClip {
  const [then, now] = [namedIn(was), namedIn(clip)]
  const bezierMasks = mapKeeping(clip.bezierMasks!, (mask) =>
    then.has(mask.id) && !now.has(mask.id) ? { ...mask, isForEffects: true } : mask,
  )
  return bezierMasks === clip.bezierMasks ? clip : { ...clip, bezierMasks }
}

/** An effect that goes, or acts on the whole picture again, leaves its clip whole. */
export function effectsLeaveMasks(before: EditorState, after: EditorState): EditorState {
  if (before.tracks === after.tracks) return after
  const tracks = mapKeeping(after.tracks, (track) => {
    const old = before.tracks.find(({ id }) => id === track.id)
    if (!old || old === track) return track
    let known: Set<TimelineClip> | undefined
    const isOld = (clip: TimelineClip) => {
      known ??= new Set(old.clips)
      return known.has(clip)
    }
    return withClips(
      track,
      mapKeeping(track.clips, (clip) => {
        const was = clip.bezierMasks?.length && !isOld(clip) && old.clips.find(({ id }) => id === clip.id)
        return was ? withFreedMasks(clip, was) : clip
      }),
    )
  })
  return tracks === after.tracks ? after : { ...after, tracks }
}
