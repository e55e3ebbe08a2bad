import { useEffect, useMemo } from 'react'
import { counted, searchable } from '@/common/basics'
import { type TimelineTrack, type TrackType, trackKind } from '@/common/project'
import { offerTrackFilter, useRunCommand } from '@/ui/editor/commands'
import { useEditorSelector } from '@/ui/editor/state'
import { useWithKey } from '@/ui/settings'
import {
  cx,
  IconButton,
  type IconButtonProps,
  MenuButton,
  PlainButton,
  toggled,
  useOneStop,
} from '@/ui/shell/kit'
import { Separator } from '../separator'
import { useStage } from '../stage'
import { SourcePatchButton } from '../track/SourcePatchButton'
import { trackLook } from '../track/trackLook'
import { chosenAmong, clipMatches, shownTracks, type TrackFilter } from '../trackFilter'

const TYPE_FILTERS: { key: TrackType; label: string; title: string }[] = [
  { key: 'video', label: 'V', title: 'Videospuren' },
  { key: 'audio', label: 'A', title: 'Audiospuren' },
  { key: 'text', label: 'T', title: 'Textspuren' },
  { key: 'sticker', label: 'S', title: 'Stickerspuren' },
  { key: 'effect', label: 'E', title: 'Effektspuren' },
  { key: 'overlay', label: 'O', title: 'Overlay-Spuren' },
]
const ALWAYS_SHOWN = 4

const ADDED_TYPES: [TrackType, string][] = [
  ['video', 'Video Track'],
  ['audio', 'Audio Track'],
  ['text', 'Text Track'],
  ['sticker', 'Sticker Track'],
]

const PATCH_TITLES = {
  patched: (label: string) => `Quellziel ${label} aufheben`,
  free: (label: string) => `Quelle auf ${label} patchen`,
}

type Flag = 'locked' | 'muted' | 'hidden'

const FLAGS: { flag: Flag; icon: [on: string, off: string]; title(count: number): string }[] = [
  {
    flag: 'locked',
    icon: ['lock', 'unlock'],
    title: (n) => (n ? `Alle entsperren (${n} gesperrt)` : 'Alle Spuren sperren'),
  },
  {
    flag: 'muted',
    icon: ['volume_off', 'volume_up'],
    title: (n) => (n ? `Stummschaltung aufheben (${n} stumm)` : 'Alle Spuren stummschalten'),
  },
  {
    flag: 'hidden',
    icon: ['eye-off', 'eye'],
    title: (n) => (n ? `Alle einblenden (${n} ausgeblendet)` : 'Alle Spuren ausblenden'),
  },
]

/** Takes a flag from the tracks that have it, or gives it to all when none has. */
export function flagUpdates(tracks: readonly TimelineTrack[], flag: Flag) {
  const flagged = tracks.filter((track) => track[flag])
  const changed = flagged.length ? flagged : tracks
  return Object.fromEntries(changed.map((track) => [track.id, { [flag]: !flagged.length }]))
}

const HeaderButton = (props: IconButtonProps) => <IconButton iconSize={14} className="size-6!" {...props} />

const ClearButton = (props: { title: string; onClick(): void }) => (
  <IconButton icon="close" iconSize={13} className="size-5!" data-beside-field="" {...props} />
)

interface Props {
  tracks: readonly TimelineTrack[]
  filter: TrackFilter
  onFilter(filter: TrackFilter): void
  onAddTrack(type: TrackType): void
}

export function TrackListHeaderBar({ tracks, filter, onAddTrack, ...props }: Props) {
  const { editor } = useStage()
  const onFilter = (next: TrackFilter) => {
    props.onFilter(next)
    const chosen = chosenAmong(editor.getState(), next)
    if (chosen.length < selected) editor.dispatch({ type: 'SELECT_CLIPS', payload: chosen })
  }
  const bar = useOneStop()
  const run = useRunCommand()
  useEffect(() => offerTrackFilter((all) => shownTracks(all, filter, false)), [filter])
  const selected = useEditorSelector((state) => state.selectedClipIds.length)
  const matches = useMemo(() => {
    const text = searchable(filter.text)
    return text ? tracks.flatMap((track) => track.clips).filter((clip) => clipMatches(clip, text)).length : 0
  }, [tracks, filter.text])
  const clips = tracks.reduce((count, track) => count + track.clips.length, 0)

  const toggleType = (type: TrackType) => onFilter({ ...filter, types: toggled(filter.types, type) })
  const toggleFlag = (flag: Flag) =>
    editor.dispatch({ type: 'BATCH_UPDATE_TRACKS', payload: { updates: flagUpdates(tracks, flag) } })

  return (
    <div
      ref={bar}
      className="flex h-[30px] shrink-0 items-center gap-0.5 border-b border-line px-2 text-[11px]"
    >
      <input
        type="search"
        value={filter.text}
        placeholder="Ebenen filtern…"
        aria-label="Ebenen filtern"
        onChange={(event) => onFilter({ ...filter, text: event.target.value })}
        className="h-5 w-[100px] shrink-0 rounded bg-surface-3 px-1.5 outline-none transition-[width] focus:w-[140px] focus:ring-1 focus:ring-accent"
      />
      {filter.text && <span className="px-1 text-muted tabular-nums">{matches}</span>}
      {filter.text && <ClearButton title="Text löschen" onClick={() => onFilter({ ...filter, text: '' })} />}
      <Separator />
      {TYPE_FILTERS.map(({ key, label, title }, index) => {
        const count = tracks.filter((track) => track.type === key).length
        const isActive = filter.types.has(key)
        // Few films have the others.
        if (index >= ALWAYS_SHOWN && count === 0 && !isActive) return null
        return (
          <PlainButton
            key={key}
            title={`${title} (${count})`}
            aria-label={title}
            aria-pressed={isActive}
            onClick={() => toggleType(key)}
            style={isActive ? { background: trackLook({ type: key }).color } : undefined}
            className={cx(
              'h-5 shrink-0 rounded px-1.5',
              isActive ? 'text-text' : 'text-muted hover:bg-text/8',
            )}
          >
            {label}
            {count > 0 && ` ${count}`}
          </PlainButton>
        )
      })}
      {filter.types.size > 0 && (
        <ClearButton title="Filter zurücksetzen" onClick={() => onFilter({ ...filter, types: new Set() })} />
      )}
      <Separator />
      <SourcePatchStrip tracks={tracks} />
      {FLAGS.map(({ flag, icon, title }) => {
        const count = tracks.filter((track) => track[flag]).length
        return (
          <HeaderButton
            key={flag}
            icon={count ? icon[0] : icon[1]}
            title={title(count)}
            active={count > 0}
            danger={flag === 'locked'}
            onClick={() => toggleFlag(flag)}
          />
        )
      })}
      <Separator />
      <HeaderButton icon="select_all" title="Alle Clips auswählen" onClick={() => run('edit.selectAll')} />
      {selected > 0 && (
        <HeaderButton
          icon="deselect"
          title={`Deselect (${selected} selected)`}
          onClick={() => editor.dispatch({ type: 'SELECT_CLIP', payload: null })}
        />
      )}
      <span className="ml-auto truncate pl-2 text-muted tabular-nums">
        {counted(tracks.length, 'track', 'tracks')} · {counted(clips, 'clip', 'clips')}
        {selected > 0 && <span className="ml-1.5 text-accent">{selected} sel</span>}
      </span>
      <MenuButton
        icon="add"
        iconSize={16}
        title="Spur hinzufügen"
        className="size-6!"
        menuWidth={144}
        entries={ADDED_TYPES.map(([type, label]) => ({
          label,
          leading: (
            <span className="mx-1 size-2 rounded-full" style={{ background: trackLook({ type }).color }} />
          ),
          onSelect: () => onAddTrack(type),
        }))}
      />
    </div>
  )
}

function SourcePatchStrip({ tracks }: { tracks: readonly TimelineTrack[] }) {
  const withKey = useWithKey()
  const patchable = tracks.filter((track) => trackKind(track).source)
  if (!patchable.length) return null
  return (
    <>
      <div
        data-scrolls
        title={`Quellziel für ${withKey('Einfügen', 'timeline.insert')} und ${withKey('Überschreiben', 'timeline.overwrite')}`}
        className="flex min-w-0 items-center gap-1 overflow-x-auto [scrollbar-width:none]"
      >
        <span className="shrink-0 text-muted">Quelle</span>
        {patchable.map((track) => (
          <SourcePatchButton key={track.id} track={track} allTracks={tracks} titles={PATCH_TITLES} />
        ))}
      </div>
      <Separator />
    </>
  )
}
