import { type EditorState, isOfClip, type TimelineClip } from '@/common/project'
import { type Ducking, loweredUnder, spokenFor } from '../ops/ducking'
import { allClips } from '../ops/find'
import { mapFreeClips } from '../ops/locks'

const levelsOf = ({ keyframes }: TimelineClip) =>
  (keyframes?.volume ?? []).map(({ time, value }) => `${time.toFixed(3)} ${value}`).join()

/** Music that was drawn low under speech is so wherever that lies now, unless somebody has changed its volume. */
export function duckingAlong(before: EditorState, after: EditorState): EditorState {
  const isLow = ({ props }: TimelineClip) => props?.duckAmount === 0 && props.lowUnder
  const music = before.tracks === after.tracks ? [] : allClips(before.tracks).filter(isLow)
  if (music.length === 0) return after
  const drawn = music.filter((clip) => {
    const spoken = spokenFor(before, clip.props!.lowUnder as Ducking)
    return spoken && levelsOf(loweredUnder(clip, spoken, clip.props!.lowUnder as Ducking)) === levelsOf(clip)
  })
  return mapFreeClips(after, (clip) => {
    if (!isLow(clip) || !drawn.some(({ id }) => isOfClip(clip.id, id))) return clip
    const spoken = spokenFor(after, clip.props!.lowUnder as Ducking)
    const lowered = spoken ? loweredUnder(clip, spoken, clip.props!.lowUnder as Ducking) : clip
    return levelsOf(lowered) === levelsOf(clip) ? clip : lowered
  })
}
