import { groupIdOf } from '@/common/captions'
import { isHeld, withoutFollowers } from '@/common/editing'
import type { EditorState, TimelineClip } from '@/common/project'

export type Chosen = Pick<EditorState, 'tracks' | 'selectedClipIds' | 'linkedPairs'>

/** The chosen clips, without the sounds that follow their pictures. */
export function chosenLeaders({ tracks, selectedClipIds, linkedPairs }: Chosen) {
  const ids = new Set(selectedClipIds)
  const chosen = tracks.flatMap((track) =>
    track.clips.flatMap((clip) => (ids.has(clip.id) ? { clip, isFree: !isHeld(track, clip) } : [])),
  )
  const clips = chosen.map(({ clip }) => clip)
  const leading = new Set(withoutFollowers(clips, linkedPairs))
  return chosen.filter(({ clip }) => leading.has(clip))
}

/** For a new choice, whose first clip is shown: of a locked one nothing could be set, and so of none. */
export function freeFirst(state: Chosen, selectedClipIds: string[]): string[] {
  const free = chosenLeaders({ ...state, selectedClipIds }).filter(({ isFree }) => isFree)
  const first = selectedClipIds.find((id) => free.some(({ clip }) => clip.id === id))
  return first ? [first, ...selectedClipIds] : selectedClipIds
}

/** Who clicks a clip of a group has all of it chosen, and means that one. */
export function isGroup(chosen: ReturnType<typeof chosenLeaders>, shown: TimelineClip) {
  const groupId = groupIdOf(shown)
  return groupId !== undefined && chosen.every(({ clip }) => groupIdOf(clip) === groupId)
}

/** Whether a clip has the settings that are shown. */
export type HasThese = (clip: TimelineClip) => boolean

/** The chosen clips that a change of the shown one means: that itself, then all others that have it and may be changed. */
export function meantWith(state: Chosen, shown: TimelineClip, hasThese: HasThese = () => true) {
  if (state.selectedClipIds.length < 2 || !state.selectedClipIds.includes(shown.id)) return [shown]
  const chosen = chosenLeaders(state)
  if (isGroup(chosen, shown)) return [shown]
  const isMeant = (clip: TimelineClip) => clip.id !== shown.id && hasThese(clip)
  return [shown, ...chosen.flatMap(({ clip, isFree }) => (isFree && isMeant(clip) ? clip : []))]
}
