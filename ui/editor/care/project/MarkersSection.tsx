import { useMemo } from 'react'
import {
  collectMarkerRows,
  filterMarkerRows,
  formatMarkerTime,
  MARKER_CATEGORY_LABELS,
  type MarkerRow,
  markerColors,
  markerCsvFileName,
  markersToCsv,
} from '@/common/markers'
import { currentProject } from '@/making/world/projects'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { downloadText } from '@/ui/shell/bridge'
import {
  alone,
  CategoryTabs,
  cx,
  EmptyState,
  IconButton,
  PlainButton,
  SearchField,
  SmallButton,
} from '@/ui/shell/kit'
import { useKept } from '@/ui/shell/store'
import { InlineText } from './InlineText'

function Row({ row, fps }: { row: MarkerRow; fps: number }) {
  const { dispatch, apply } = useEditor()
  const { kind, id: markerId, clipId } = row
  const seek = () => dispatch({ type: 'REQUEST_SEEK', payload: { time: row.in } })
  const rename = (label: string) =>
    apply([
      kind === 'sequence'
        ? { type: 'UPDATE_MARKER', payload: { markerId, updates: { label } } }
        : { type: 'UPDATE_CLIP_MARKER', payload: { clipId: clipId!, markerId, label } },
    ])
  const remove = () =>
    apply([
      kind === 'sequence'
        ? { type: 'REMOVE_MARKER', payload: { markerId } }
        : { type: 'REMOVE_CLIP_MARKER', payload: { clipId: clipId!, markerId } },
    ])
  const category = MARKER_CATEGORY_LABELS[row.category] ?? row.category
  return (
    // biome-ignore lint/a11y/useSemanticElements: it holds buttons of its own
    <div
      role="button"
      tabIndex={0}
      onClick={seek}
      // The marker that was clicked is meant, and no clip that is still chosen.
      data-owns-keys="Delete Backspace"
      onKeyDown={({ key, target, currentTarget }) => {
        if (target !== currentTarget) return
        if (key === 'Enter') seek()
        if (key === 'Delete' || key === 'Backspace') remove()
      }}
      className="group/marker relative cursor-pointer rounded-md px-2 py-1.5 text-xs hover:bg-text/5"
    >
      <div className="flex items-center gap-2 text-[11px] text-muted">
        <span title={category} className="size-2.5 rounded-sm" style={{ background: row.color }} />
        <span className="font-mono">{formatMarkerTime(row.in, fps)}</span>
        {row.duration > 0 && <span title="Dauer">+{formatMarkerTime(row.duration, fps)}</span>}
        <span className="ml-auto group-focus-within/marker:mr-6 group-hover/marker:mr-6">{category}</span>
      </div>
      <InlineText value={row.name} placeholder="Unbenannte Marke" label="Name der Marke" onCommit={rename} />
      {kind === 'sequence' ? (
        <div className="text-muted">
          <InlineText
            value={row.comment}
            placeholder="Kommentar hinzufügen…"
            label="Kommentar"
            onCommit={(notes) =>
              apply([{ type: 'UPDATE_MARKER', payload: { markerId, updates: { notes } } }])
            }
          />
        </div>
      ) : (
        row.clipName && <div className="truncate text-muted">{row.clipName}</div>
      )}
      <IconButton
        icon="delete"
        size="xs"
        title="Marke löschen"
        onClick={alone(remove)}
        className="absolute top-1 right-1 opacity-0 focus-visible:opacity-100 group-focus-within/marker:opacity-100 group-hover/marker:opacity-100"
      />
    </div>
  )
}

export function MarkersSection() {
  const { getState } = useEditor()
  const markers = useEditorSelector((state) => state.markers)
  const tracks = useEditorSelector((state) => state.tracks)
  const fps = useEditorSelector((state) => state.fps) || 30
  const rows = useMemo(() => collectMarkerRows({ markers, tracks }), [markers, tracks])
  const place = `${currentProject.get()?.path} markers`
  const [chosenCategory, setCategory] = useKept(`${place} category`, 'all')
  const [chosenColor, setColor] = useKept(`${place} colour`, 'all')
  const [query, setQuery] = useKept(`${place} search`, '')
  if (rows.length === 0)
    return (
      <EmptyState icon="bookmark" message="Noch keine Marken.">
        „Marker hinzufügen“ setzt eine an der Abspielposition, ein Doppelklick auf das Lineal an der
        Mausposition.
      </EmptyState>
    )
  const colors = markerColors(rows)
  const countOf = (id: string) => rows.filter((row) => row.category === id).length
  // With its last marker, a choice is gone from the screen, too.
  const category = countOf(chosenCategory) > 0 ? chosenCategory : 'all'
  const color = colors.includes(chosenColor) ? chosenColor : 'all'
  const shown = filterMarkerRows(rows, { category, color, query })
  const categories = [
    { id: 'all', label: `Alle ${rows.length}` },
    ...Object.entries(MARKER_CATEGORY_LABELS)
      .filter(([id]) => countOf(id) > 0)
      .map(([id, label]) => ({ id, label: `${label} ${countOf(id)}` })),
  ]
  const save = () =>
    downloadText(
      markerCsvFileName(getState().projectName),
      `\uFEFF${markersToCsv(shown, fps)}`,
      'text/csv;charset=utf-8',
    )
  return (
    <div className="flex flex-col gap-2">
      <CategoryTabs categories={categories} activeId={category} onSelect={setCategory} />
      {colors.length > 1 && (
        <div className="flex flex-wrap items-center gap-1.5">
          <SmallButton variant="ghost" aria-pressed={color === 'all'} onClick={() => setColor('all')}>
            Alle Farben
          </SmallButton>
          {colors.map((entry) => (
            <PlainButton
              key={entry}
              title={entry}
              aria-label={`Farbe ${entry}`}
              aria-pressed={entry === color}
              onClick={() => setColor(entry === color ? 'all' : entry)}
              className={cx('size-5 rounded border', entry === color ? 'border-text' : 'border-line')}
              style={{ background: entry }}
            />
          ))}
        </div>
      )}
      <SearchField value={query} onChange={setQuery} placeholder="Marken durchsuchen…" wrapper={false} />
      <div className="flex items-center justify-between text-muted text-xs">
        <span>
          {shown.length} / {rows.length}
        </span>
        <SmallButton
          variant="ghost"
          title="Die angezeigten Marken als CSV-Datei speichern"
          disabled={shown.length === 0}
          onClick={save}
        >
          Als CSV exportieren
        </SmallButton>
      </div>
      {shown.length === 0 ? (
        <EmptyState icon="filter_alt_off" message="Keine Marke passt zum Filter." />
      ) : (
        <div className="max-h-[50vh] overflow-y-auto">
          {shown.map((row) => (
            <Row key={row.key} row={row} fps={fps} />
          ))}
        </div>
      )}
    </div>
  )
}
