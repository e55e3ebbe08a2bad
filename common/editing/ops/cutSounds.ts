import { clipEnd, type EditorState, type TimelineClip } from '@/common/project'
import { startingAt } from './edges'
import { mapKeeping, withClips } from './find'
import { isHeld } from './locks'
import { overlapsOn } from './overlaps'

const SHORTEST = 0.01

const isHeardAt = (sound: TimelineClip, time: number) =>
  sound.start <= time + SHORTEST && time <= clipEnd(sound) + SHORTEST

/** The time to which a sound belongs: the start of its clip, or the end for one that was placed there. */
function anchorOf(sound: TimelineClip, owner: TimelineClip) {
  const end = clipEnd(owner)
  // Copies have names that don't tell.
  const isAtEnd = sound.id.endsWith('_out') || (!isHeardAt(sound, owner.start) && isHeardAt(sound, end))
  return isAtEnd ? end : owner.start
}

/** The piece of its clip that a sound belongs to now; none when the edge at which it is heard is gone. */
export const ownerAmong = (sound: TimelineClip, pieces: readonly TimelineClip[]) =>
  pieces.find((piece) => isHeardAt(sound, anchorOf(sound, piece)))

/** Sounds of transitions stay at their cut, wherever an edit has taken it. */
export function cutSoundsFollow(before: EditorState, after: EditorState): EditorState {
  if (before.tracks === after.tracks || before.activeCompositionId !== after.activeCompositionId) return after
  const sounds = after.tracks.flatMap(({ clips }) => clips.filter((clip) => clip.sfxForClipId))
  if (sounds.length === 0) return after
  const meant = new Set(sounds.flatMap(({ id, sfxForClipId }) => [id, sfxForClipId]))
  const clipsOf = ({ tracks }: EditorState) =>
    new Map(
      tracks.flatMap(({ clips }) =>
        clips.filter(({ id }) => meant.has(id)).map((clip) => [clip.id, clip] as const),
      ),
    )
  const [old, now] = [clipsOf(before), clipsOf(after)]
  const tracks = mapKeeping(after.tracks, (track) => {
    const clips = mapKeeping(track.clips, (sound) => {
      const [was, is] = [old.get(sound.sfxForClipId ?? ''), now.get(sound.sfxForClipId ?? '')]
      // Whoever moved the sound itself knows better.
      if (!was || !is || was === is || old.get(sound.id) !== sound || isHeld(track, sound)) return sound
      const by = anchorOf(sound, was) === was.start ? is.start - was.start : clipEnd(is) - clipEnd(was)
      return by === 0 ? sound : startingAt(sound, sound.start + by)
    })
    const hasRoom = clips === track.clips || overlapsOn(clips).length <= overlapsOn(track.clips).length
    return hasRoom ? withClips(track, clips) : track
  })
  return tracks === after.tracks ? after : { ...after, tracks }
}
