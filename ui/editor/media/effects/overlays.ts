/*
 * Filters the looks by category and name, and lays a look on the timeline as an effect clip. The
 * clip is built first, then a track is sought for it, and the actions for track, clip and
 * selection are applied together.
 */
import { actionWith, type EditorAction } from '@/common/editing'
import { emptyTrack, holdsLooks, inSight, isOpenTrack, type TimelineClip } from '@/common/project'
import { hasRoom } from '@/common/timeline'
import type { EditorContextValue } from '@/ui/editor/state'
import { type Look, type LookCategory, OVERLAY_EFFECTS } from '@/ui/render/overlays'

const SECONDS = 1

export function shownOverlays(category: LookCategory | 'all', search: string): readonly Look[] {
  const wanted = search.trim().toLowerCase()
  return OVERLAY_EFFECTS.filter(
    (look) => (category === 'all' || look.category === category) && look.name.toLowerCase().includes(wanted),
  )
}

/** Lays a look over the film at the playhead, on the first track for looks that has room there. */
export function addOverlayEffectClip(
  { apply, getState, playhead }: Pick<EditorContextValue, 'apply' | 'getState' | 'playhead'>,
  look: Look,
) {
  // The clip starts exactly at the playhead, with no regard to where the film ends.
  const start = playhead.getEditTime()
  // Shared by the clip id and the id of a new track.
  const made = Date.now()
  const clip: TimelineClip = {
    id: `effect_${look.id}_${made}`,
    type: 'effect',
    effectId: look.id,
    title: look.name,
    start,
    duration: SECONDS,
    effectParams: { ...look.defaults },
    enabled: true,
  }
  const { tracks, shyMode } = getState()
  // The first track that is in sight, holds looks, is open and has room for the clip's span.
  const track = inSight(tracks, shyMode).find(
    (track) => holdsLooks(track) && isOpenTrack(track) && hasRoom(track.clips, clip),
  )
  // The id is settled before the actions are built, so that the clip can name a track that is yet
  // to be added.
  const trackId = track?.id ?? `effect_track_${made}`
  const actions: EditorAction[] = [
    { type: 'ADD_CLIP_TO_TRACK', payload: { trackId, clip } },
    { type: 'SELECT_CLIP', payload: clip.id },
  ]
  // A new track goes to the front of the list, because the clip's action refers to it by id.
  if (!track)
    actions.unshift(
      actionWith('ADD_TRACK', {
        track: emptyTrack({ id: trackId, name: 'Effects', type: 'overlay' }),
        position: 0,
      }),
    )
  apply(actions, { label: look.name })
}
