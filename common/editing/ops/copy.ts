/*
 * Copies a set of clips so that the copies refer to each other and not to their originals. All new
 * ids are handed out before the first clip is copied, so a reference to a clip further down the
 * list resolves too. Ties to partners and neighbours outside the set are dropped.
 */
import { generateId, getOrMake } from '@/common/basics'
import { clipFieldsWhere, type EditorState, type LinkedPair, type TimelineClip } from '@/common/project'
import { findClip } from './find'
import { renameMattes } from './mattes'

const PARTNERS = clipFieldsWhere('ties', 'partner', 'owner')
const FADES = clipFieldsWhere('ties', 'neighbour')

/** Copies of clips with ids of their own; groups and links among them are copied along. */
export function copyClips(
  state: EditorState,
  clips: TimelineClip[],
  links = state.linkedPairs,
  newId = (_id: string) => generateId('clip'),
): { clips: TimelineClip[]; linkedPairs: LinkedPair[] } {
  const ids = new Map(clips.map((clip) => [clip.id, newId(clip.id)]))
  const groups = new Map<string, string>()
  const copies = clips.map((clip) => {
    const copy: TimelineClip = { ...clip, id: ids.get(clip.id)! }
    if (clip.groupId) copy.groupId = getOrMake(groups, clip.groupId, () => generateId('group'))
    for (const key of [...PARTNERS, 'parentClipId'] as const) {
      const other = clip[key]
      // A parent outside the set stays as long as its clip is still on a track; a partner outside
      // it goes.
      if (other && ids.has(other)) copy[key] = ids.get(other)
      else if (key !== 'parentClipId' || !findClip(state.tracks, other)) delete copy[key]
    }
    // Pieces that are not copied keep their old ids here.
    if (clip.parentPieces) copy.parentPieces = clip.parentPieces.map((id) => ids.get(id) ?? id)
    // A crossfade ties two neighbours together; without the other one a copy has none.
    for (const key of FADES) {
      const fade = clip[key]
      const other = ids.get(fade?.linkedClipId ?? '')
      if (fade && other) copy[key] = { ...fade, linkedClipId: other }
      else delete copy[key]
    }
    return renameMattes(copy, (id) => (ids.has(id) ? [ids.get(id)!] : undefined))
  })
  // A pair needs both its picture and its sound among the copies, or it is left out.
  const linkedPairs = links
    .filter((pair) => ids.has(pair.videoClipId) && ids.has(pair.audioClipId))
    .map((pair) => ({
      id1: ids.get(pair.id1) ?? ids.get(pair.videoClipId)!,
      id2: ids.get(pair.id2) ?? ids.get(pair.audioClipId)!,
      videoClipId: ids.get(pair.videoClipId)!,
      audioClipId: ids.get(pair.audioClipId)!,
    }))
  return { clips: copies, linkedPairs }
}
