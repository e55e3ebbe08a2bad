import { groupIdOf } from '@/common/captions'
import { isHeld } from '@/common/editing'
import type { EditorState } from '@/common/project'
import { type ActiveClip, follows } from '@/common/timeline'

/** Those in the picture that are chosen together with a clip, or lie in its group, unless they follow one of them anyway. */
export function draggedAlong(
  clip: ActiveClip,
  clips: readonly ActiveClip[],
  { selectedClipIds, tracks }: Pick<EditorState, 'selectedClipIds' | 'tracks'>,
): ActiveClip[] {
  const groupId = groupIdOf(clip)
  const isChosen = selectedClipIds.includes(clip.id)
  const isFree = ({ id, trackId }: ActiveClip) => {
    const track = tracks.find((one) => one.id === trackId)
    const own = track?.clips.find((one) => one.id === id)
    return Boolean(track && own && !isHeld(track, own))
  }
  const find = (id: string) => clips.find((one) => one.id === id)
  const others = clips.filter(
    (other) =>
      other.id !== clip.id &&
      !other.crossfadeUnderlay &&
      ((isChosen && selectedClipIds.includes(other.id)) ||
        (groupId !== undefined && groupIdOf(other) === groupId)) &&
      isFree(other),
  )
  return others.filter(
    (other) =>
      !follows(clip, other.id, find) && ![clip, ...others].some((leader) => follows(other, leader.id, find)),
  )
}
