import { clipAudioOf } from '@/common/audio'
import { allClips, isAudibleClip, isDrawnLow } from '@/common/editing'
import { keyframeValueAt } from '@/common/keyframes'
import { areOfOneClip, clipEnd, type EditorState, type TimelineClip } from '@/common/project'
import { named } from '../along'
import type { Note } from '../input'

/** How loud music that was drawn low is where nobody speaks, also when somebody does all the time. */
export const fullVolumeOf = (clip: TimelineClip): number | undefined =>
  isDrawnLow(clip) ? clipAudioOf(clip).volume : undefined

/** So far within its ends a clip has to be heard; music goes down and up beside them. */
const WITHIN_S = 0.2

/** What is heard while music that was drawn low for others is loud. */
function underLoudMusic(state: EditorState): TimelineClip[] {
  const heard = allClips(state.tracks).filter((clip) => isAudibleClip(clip) && !isDrawnLow(clip))
  const lowered = allClips(state.tracks).filter(isDrawnLow)
  const found = lowered.flatMap((music) => {
    // Where somebody has silenced it, it is no measure of how low it is under speech.
    const levels = music.keyframes!.volume!.map(({ value }) => Number(value)).filter((level) => level > 0)
    const between = (Math.min(...levels) + (fullVolumeOf(music) ?? 100)) / 2
    const isLoudAt = (time: number) =>
      time > music.start &&
      time < clipEnd(music) &&
      keyframeValueAt(music.keyframes, 'volume', time - music.start) > between
    return heard.filter((clip) => isLoudAt(clip.start + WITHIN_S) || isLoudAt(clipEnd(clip) - WITHIN_S))
  })
  return [...new Set(found)]
}

/** Told of speech that has come to lie where music doesn't give way to it. */
export function loudMusicWarnings(before: EditorState, after: EditorState): Note {
  if (!allClips(before.tracks).some(isDrawnLow)) return null
  const known = new Set(underLoudMusic(before).map(({ id }) => id))
  const added = underLoudMusic(after).filter(({ id }) => !known.has(id))
  const found = added.filter(({ id }) => ![...known].some((other) => areOfOneClip(id, other)))
  return found.length > 0
    ? `the music was lowered for other times, and is loud under ${named(found)} now — where somebody speaks there, call apply_ducking again after the last change, with all tracks that speak`
    : null
}
