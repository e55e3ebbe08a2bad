/*
 * Lets people browse the looks and lay one over the film. Search and category narrow the list,
 * each match becomes a tile, and a click on a tile turns its look into an effect clip at the
 * playhead and selects it. Tiles show a still picture until pointed at or focused by keyboard, and
 * only then run the moving sample.
 */
import { useState } from 'react'
import { layClip } from '@/common/editing'
import { computeTracksDuration, emptyTrack, holdsLooks, inSight, isOpenTrack } from '@/common/project'
import { hasRoom } from '@/common/timeline'
import { type EditorContextValue, useEditor } from '@/ui/editor/state'
import { PREVIEW_PICTURES, previewPictureIndex } from '@/ui/pictures'
import { type Look, OVERLAY_CATEGORIES, OVERLAY_EFFECTS } from '@/ui/render/overlays'
import { PlainButton, StarButton } from '@/ui/shell/kit'
import { FavoritesManager } from '../favorites'
import { Browser, useLookup } from '../library/Browser'
import { LookSample } from './LookSample'

/**
 * Length in seconds of a newly laid clip.
 */
const SECONDS = 1

function shownOverlays(category: string, search: string): readonly Look[] {
  // An empty search matches each name, as every string includes the empty one.
  const wanted = search.trim().toLowerCase()
  return OVERLAY_EFFECTS.filter(
    (look) => (category === 'all' || look.category === category) && look.name.toLowerCase().includes(wanted),
  )
}

/** Lays a look over the film at the playhead, on the first track with room. It makes no film longer. */
function addOverlayEffectClip(
  { apply, getState, playhead }: Pick<EditorContextValue, 'apply' | 'getState' | 'playhead'>,
  look: Look,
) {
  const { tracks, shyMode } = getState()
  // Near the end of the film the clip moves forward to fit: in a film of 10 seconds with the
  // playhead at 9.7 it starts at 9. The inner max keeps the start from falling below 0 when the
  // film is shorter than the clip.
  const start = Math.min(playhead.getEditTime(), Math.max(0, computeTracksDuration(tracks) - SECONDS))
  // One time stamp serves both the clip id and the id of a possible new track.
  const made = Date.now()
  // The defaults are copied, so that a change to this clip's parameters does not reach the look
  // itself.
  const clip = {
    id: `effect_${look.id}_${made}`,
    type: 'effect' as const,
    effectId: look.id,
    title: look.name,
    start,
    duration: SECONDS,
    effectParams: { ...look.defaults },
    enabled: true,
  }
  // The clip is built first because hasRoom needs its start and length. Only tracks that are in
  // sight, hold looks and are open are asked, and the first with room wins.
  const known = inSight(tracks, shyMode).find(
    (track) => holdsLooks(track) && isOpenTrack(track) && hasRoom(track.clips, clip),
  )
  // With no such track, a new overlay track is meant for position 0, and `isNew` tells layClip
  // that the project does not have it yet.
  const track = known ?? emptyTrack({ id: `effect_track_${made}`, name: 'Effects', type: 'overlay' })
  const laid = layClip({ track, isNew: !known, position: 0 }, clip)
  // Laying and selecting go through one apply call under the look's name. The selection comes
  // last, as the clip has to exist by then.
  apply([...laid, { type: 'SELECT_CLIP', payload: clip.id }], { label: look.name })
}

function OverlayTile({ look, onClick }: { look: Look; onClick: () => void }) {
  // The sample exists only while this is true, so tiles at rest run no animation. Focus counts
  // only when it is visible, which keeps a mouse click from holding the sample open after the
  // pointer has left.
  const [isOver, setOver] = useState(false)
  // Read from the store once when the tile appears; from then on the result of the tile's own star
  // button keeps it current.
  const [isFavorite, setFavorite] = useState(() => FavoritesManager.isFavorite(look.id, 'effects'))
  return (
    <li className="group/tile relative min-w-0">
      <PlainButton
        data-overlay={look.id}
        title={`${look.name} an der Abspielposition über den Film legen`}
        onClick={({ detail }) => detail < 2 && onClick()}
        onPointerEnter={() => setOver(true)}
        onPointerLeave={() => setOver(false)}
        onFocus={(event) => event.currentTarget.matches(':focus-visible') && setOver(true)}
        onBlur={() => setOver(false)}
        // A press on a picture that the sample replaces would be no click.
        className="flex w-full flex-col gap-1 text-left *:pointer-events-none"
      >
        <span className="relative block aspect-video w-full overflow-hidden rounded-lg bg-surface-2 group-hover/tile:ring-1 group-hover/tile:ring-text/30">
          {isOver ? (
            <LookSample look={look} />
          ) : (
            <img
              src={PREVIEW_PICTURES[previewPictureIndex(look.id)]}
              alt=""
              loading="lazy"
              draggable={false}
              className="size-full object-cover"
            />
          )}
        </span>
        <span className="line-clamp-2 text-[11px] text-muted group-hover/tile:text-text">{look.name}</span>
      </PlainButton>
      <StarButton
        isOn={isFavorite}
        onToggle={() => setFavorite(FavoritesManager.toggleFavorite(look.id, 'effects'))}
        on="picture"
      />
    </li>
  )
}

/** Looks that are laid over the film as clips of their own. */
export function OverlayScreen() {
  const editor = useEditor()
  const { search, category, frame } = useLookup('Overlays', 'all')
  // Worked out on each render from the search and category that useLookup holds.
  const shown = shownOverlays(category, search)
  return (
    <Browser
      {...frame}
      placeholder="Overlays durchsuchen..."
      categories={OVERLAY_CATEGORIES}
      empty={shown.length === 0 && { icon: 'auto_fix_high', message: 'Keine Effekte gefunden' }}
    >
      <ul aria-label="Overlays" className="grid grid-cols-[repeat(auto-fill,minmax(104px,1fr))] gap-2">
        {shown.map((look) => (
          <OverlayTile key={look.id} look={look} onClick={() => addOverlayEffectClip(editor, look)} />
        ))}
      </ul>
    </Browser>
  )
}
