import { type EditorAction, withoutFollowers } from '@/common/editing'
import {
  clipEnd,
  type EditorState,
  holdsSounds,
  selectedClipIdsOf,
  type TimelineClip,
} from '@/common/project'
import { findClipAndTrack } from '../targeting'

/** Seconds that two clips lie beside each other; below 0 it is the gap between them. */
const beside = (a: TimelineClip, b: TimelineClip) =>
  Math.min(clipEnd(a), clipEnd(b)) - Math.max(a.start, b.start)

/**
 * Links the chosen clips that have no partner among the others: a sound with each picture that it lies beside. Where
 * all have one, it takes their links away. Who clicks a picture has its own sound chosen too.
 */
export function planLink(state: EditorState): EditorAction[] {
  const chosen = selectedClipIdsOf(state).flatMap((id) => findClipAndTrack(state, id) ?? [])
  const ids = new Set(chosen.map(({ clip }) => clip.id))
  const pairs = state.linkedPairs.map(({ videoClipId, audioClipId }) => [videoClipId, audioClipId])
  const linked = new Set(pairs.flat())
  const linkedHere = new Set(pairs.filter((pair) => pair.every((id) => ids.has(id))).flat())
  const left = chosen.length > 1 ? chosen.filter(({ clip }) => !linkedHere.has(clip.id)) : []
  const isSound = ({ clip, track }: (typeof chosen)[number]) => clip.type === 'audio' || holdsSounds(track)
  const sounds = chosen.filter(isSound)
  const films = chosen.filter((one) => !isSound(one) && one.clip.mediaId)
  const links = new Map<string, EditorAction>()
  const link = (clipId1: string, clipId2: string) =>
    links.set([clipId1, clipId2].toSorted().join(' '), { type: 'LINK_CLIPS', payload: { clipId1, clipId2 } })
  for (const one of left) {
    const opposite = films.includes(one) ? sounds : films
    const others = (opposite.length > 0 ? opposite : chosen).filter((other) => other !== one)
    const nearest = others.toSorted((a, b) => beside(b.clip, one.clip) - beside(a.clip, one.clip))
    const meant = isSound(one) ? nearest.filter(({ clip }) => beside(clip, one.clip) > 0) : []
    for (const { clip } of meant.length > 0 ? meant : nearest.slice(0, 1)) link(clip.id, one.clip.id)
  }
  if (links.size > 0) return [...links.values()]
  const clips = chosen.flatMap(({ clip }) => (linked.has(clip.id) ? clip : []))
  return withoutFollowers(clips, state.linkedPairs).map(({ id: clipId }) => ({
    type: 'UNLINK_CLIPS',
    payload: { clipId },
  }))
}
