import { type DragEvent, memo, type ReactNode, useState } from 'react'
import { actionWith } from '@/common/editing'
import { holdsSounds, isMainTrack, type TimelineTrack, trackKind } from '@/common/project'
import { cx, Icon, MenuButton, PlainButton, useContextMenu, useOneStop, whileHeld } from '@/ui/shell/kit'
import { HEADER_WIDTH } from '../geometry'
import { useStage } from '../stage'
import { TrackLevelMeter } from './LevelMeter'
import { SourcePatchButton } from './SourcePatchButton'
import { TrackName } from './TrackName'
import { AUDIO_LAYOUTS, trackLook } from './trackLook'
import { trackMenuEntries } from './trackMenu'

const PATCH_TITLES = {
  patched: (label: string) => `Remove ${label} source patch`,
  free: (label: string) => `Patch source ${label} to this track`,
}

const INDEX_TYPE = 'text/track-index'

interface Props {
  track: TimelineTrack
  /** Position in the unfiltered track list. */
  trackIndex: number
  allTracks: readonly TimelineTrack[]
  hasAutomation: boolean
}

/** Of the source timeline clips are taken; its tracks are changed where their composition is open. */
export function SourceHeader({ track }: { track: TimelineTrack }) {
  const look = trackLook(track)
  return (
    <div
      data-header
      style={{ width: HEADER_WIDTH, borderLeftColor: look.color }}
      className="sticky left-0 z-30 flex h-14 shrink-0 items-center gap-2 border-r border-b border-l-3 border-line bg-surface-1 px-3 text-[12px]"
    >
      <Icon name={look.icon} size={14} style={{ color: look.color }} />
      <span className="truncate">{track.name}</span>
    </div>
  )
}

function Header({ track, trackIndex, allTracks, hasAutomation }: Props) {
  const stage = useStage()
  const { editor } = stage
  const bar = useOneStop()
  const [dropEdge, setDropEdge] = useState<'top' | 'bottom' | null>(null)
  const [dragged, setDragged] = useState(false)
  const entries = () => trackMenuEntries({ track, trackIndex, hasAutomation, stage })
  const { open, menu } = useContextMenu(entries, { label: track.name, width: 200 })
  const look = trackLook(track)
  const carriesSound = trackKind(track).heard
  const update = (updates: Partial<TimelineTrack>) => stage.operations.onTrackUpdate(track.id, updates)
  const flag = (
    name: 'muted' | 'solo' | 'locked' | 'hidden' | 'syncLock',
    letter: ReactNode,
    set: string,
    take = set,
    tone = 'bg-accent text-on-accent',
  ) => {
    const on = track[name] === true
    const title = on ? take : set
    return (
      <PlainButton
        title={title}
        aria-label={`${title}: ${track.name}`}
        aria-pressed={on}
        onClick={() => update({ [name]: !on })}
        className={cx(
          'flex size-[18px] shrink-0 items-center justify-center rounded text-[11px] font-semibold',
          on ? tone : 'text-muted hover:bg-text/10 hover:text-text',
        )}
      >
        {letter}
      </PlainButton>
    )
  }
  const layout = AUDIO_LAYOUTS.find(({ value }) => value === (track.audioTrackType ?? 'stereo'))
  const isReorder = (event: DragEvent) => event.dataTransfer.types.includes(INDEX_TYPE)

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a place to drop, its controls have roles of their own
    <div
      ref={bar}
      data-header
      style={{ width: HEADER_WIDTH }}
      className={cx(
        'sticky left-0 z-30 flex h-14 shrink-0 border-r border-b border-line bg-surface-1',
        dropEdge === 'top' && 'shadow-[inset_0_2px_0_var(--color-accent)]',
        dropEdge === 'bottom' && 'shadow-[inset_0_-2px_0_var(--color-accent)]',
      )}
      onContextMenu={(event) => open(event)}
      {...whileHeld((event: DragEvent<HTMLElement>) => {
        if (!isReorder(event)) return
        event.preventDefault()
        event.dataTransfer.dropEffect = 'move'
        // It takes this row's place, so one from above comes to lie below it.
        setDropEdge(stage.draggedTrack !== null && stage.draggedTrack < trackIndex ? 'bottom' : 'top')
      })}
      onDragLeave={(event) => {
        if (!event.currentTarget.contains(event.relatedTarget as Node | null)) setDropEdge(null)
      }}
      onDrop={(event) => {
        if (!isReorder(event)) return
        event.preventDefault()
        setDropEdge(null)
        const from = Number.parseInt(event.dataTransfer.getData(INDEX_TYPE), 10)
        if (Number.isFinite(from) && from !== trackIndex) stage.operations.onTrackReorder(from, trackIndex)
      }}
    >
      <div className="w-[3px] shrink-0" style={{ background: look.color }} />
      {carriesSound && <TrackLevelMeter trackId={track.id} />}
      <div className="flex min-w-0 flex-1 flex-col justify-center gap-1 px-1.5">
        <div className="flex h-5 items-center gap-1">
          {/* biome-ignore lint/a11y/noStaticElementInteractions: dragged with the pointer; the menu moves tracks by keys */}
          <span
            title="Drag to reorder"
            draggable
            className={cx('-mx-1 flex cursor-grab text-muted', dragged && 'opacity-50')}
            onDragStart={(event) => {
              event.dataTransfer.setData(INDEX_TYPE, String(trackIndex))
              event.dataTransfer.effectAllowed = 'move'
              stage.draggedTrack = trackIndex
              setDragged(true)
            }}
            onDragEnd={() => {
              stage.draggedTrack = null
              setDragged(false)
            }}
          >
            <Icon name="grip-vertical" size={14} />
          </span>
          <Icon name={look.icon} size={14} style={{ color: look.color }} />
          <TrackName name={track.name} onRename={(name) => update({ name })} />
          {holdsSounds(track) && layout && (
            <MenuButton
              title="Audiospur-Typ"
              menuWidth={112}
              className="h-[18px] shrink-0 rounded px-1 text-[11px] text-muted transition-colors hover:bg-text/8 hover:text-text"
              entries={AUDIO_LAYOUTS.map(({ value, label, glyph }) => ({
                label,
                leading: <span className="w-4 text-center text-muted">{glyph}</span>,
                checked: value === layout.value,
                onSelect: () =>
                  editor.dispatch({
                    type: 'SET_AUDIO_TRACK_TYPE',
                    payload: { trackId: track.id, audioTrackType: value },
                  }),
              }))}
            >
              {layout.label}
            </MenuButton>
          )}
          {!isMainTrack(track) &&
            !track.isMainAudioTrack &&
            flag('syncLock', <Icon name="link" size={13} />, 'Sync Lock')}
        </div>
        <div className="flex h-5 items-center gap-0.5">
          <SourcePatchButton track={track} allTracks={allTracks} titles={PATCH_TITLES} className="mr-1" />
          {carriesSound && flag('muted', 'M', 'Mute', 'Unmute', 'bg-error-container text-on-error-container')}
          {(carriesSound || track.solo) && flag('solo', 'S', 'Solo', 'Unsolo', 'bg-warning text-surface')}
          {flag('locked', 'L', 'Lock', 'Unlock')}
          {flag('hidden', 'H', 'Hide', 'Show')}
          <label title="Spurfarbe" className="relative mx-1 size-4 shrink-0 cursor-pointer">
            <span
              className="absolute inset-0.5 rounded-full ring-1 ring-text/30"
              style={{ background: track.labelColor || look.color }}
            />
            <input
              type="color"
              aria-label={`Spurfarbe: ${track.name}`}
              value={track.labelColor || look.label}
              onChange={({ target }) => {
                const updates = { labelColor: target.value }
                // The picker tells every colour on the way.
                const merge = `track-colour|${track.id}`
                editor.apply([actionWith('UPDATE_TRACK', { trackId: track.id, updates })], { merge })
              }}
              className="absolute inset-0 size-full cursor-pointer opacity-0"
            />
          </label>
          <span className="flex-1" />
          {!isMainTrack(track) && !track.isMainAudioTrack && (
            <PlainButton
              title="Spur löschen"
              aria-label={`Spur löschen: ${track.name}`}
              onClick={() => stage.operations.onTrackDelete(track.id)}
              className="flex size-[18px] items-center justify-center rounded text-muted hover:bg-error-container hover:text-on-error-container"
            >
              <Icon name="delete" size={13} />
            </PlainButton>
          )}
          <MenuButton
            title="Weitere Spur-Optionen"
            aria-label={`Weitere Spur-Optionen: ${track.name}`}
            icon="expand_more"
            iconSize={14}
            menuWidth={200}
            className="size-[18px]! rounded!"
            entries={entries}
          />
        </div>
      </div>
      {menu}
    </div>
  )
}

/** Clips change on every frame of a drag; the header shows none of them but whether there are any. */
export const TrackHeader = memo(Header, (a, b) => {
  if (a.trackIndex !== b.trackIndex || a.hasAutomation !== b.hasAutomation) return false
  if (a.allTracks.length !== b.allTracks.length) return false
  if (
    a.allTracks.some((track, i) => track.id !== b.allTracks[i]!.id || track.type !== b.allTracks[i]!.type)
  ) {
    return false
  }
  const { clips: before, ...was } = a.track
  const { clips: now, ...is } = b.track
  const keys = Object.keys({ ...was, ...is }) as (keyof typeof was)[]
  return before.length > 0 === now.length > 0 && keys.every((key) => was[key] === is[key])
})
