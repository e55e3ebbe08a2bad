import type { MouseEvent } from 'react'
import type { MediaItem } from '@/common/project'
import { cx, Icon } from '@/ui/shell/kit'
import { startMediaDrag } from './drag'
import { formatListCodec, formatListDuration, formatListFps, formatListResolution } from './texts'

const MEDIA_TYPE_ICONS: Record<string, string> = { video: 'videocam', image: 'image', audio: 'music_note' }
/** A narrow panel has room for names and lengths only. */
const COLUMNS =
  'grid grid-cols-[minmax(0,1fr)_52px] items-center gap-2 px-2 @md:grid-cols-[minmax(0,1fr)_52px_80px_40px_56px]'
const IF_WIDE = 'hidden @md:block'

interface MediaListViewProps {
  items: readonly MediaItem[]
  selectedIds: readonly string[]
  usageCounts: ReadonlyMap<string, number>
  onSelect: (item: MediaItem, event: MouseEvent) => void
  onActivate: (item: MediaItem, event: { shiftKey: boolean }) => void
  onContextMenu: (item: MediaItem, event: MouseEvent) => void
}

export function MediaListView({
  items,
  selectedIds,
  usageCounts,
  onSelect,
  onActivate,
  onContextMenu,
}: MediaListViewProps) {
  const selected = new Set(selectedIds)
  return (
    <div className="@container text-xs">
      <div className={`${COLUMNS} h-7 text-right text-[11px] text-muted`}>
        <span className="text-left">Name</span>
        <span>Dauer</span>
        <span className={IF_WIDE}>Auflösung</span>
        <span className={IF_WIDE}>fps</span>
        <span className={IF_WIDE}>Codec</span>
      </div>
      {items.map((item) => {
        const usage = usageCounts.get(item.id) ?? 0
        return (
          <button
            key={item.id}
            type="button"
            data-media-id={item.id}
            draggable
            title={`${item.name} — Doppelklick: Quellmonitor, mit Umschalt: zur Timeline`}
            aria-pressed={selected.has(item.id)}
            onDragStart={(event) => startMediaDrag(event, item)}
            onClick={(event) => onSelect(item, event)}
            onDoubleClick={(event) => onActivate(item, event)}
            onContextMenu={(event) => onContextMenu(item, event)}
            onKeyDown={(event) => {
              if (event.key === 'Enter') onActivate(item, event)
            }}
            className={cx(
              COLUMNS,
              'h-7 w-full rounded text-right font-mono text-[11px] text-muted -outline-offset-2 hover:bg-text/5',
              selected.has(item.id) && 'bg-accent/18!',
            )}
          >
            <span className="flex min-w-0 items-center gap-2 font-sans text-text text-xs">
              <Icon name={MEDIA_TYPE_ICONS[item.type] ?? 'draft'} size={14} className="text-muted" />
              <span className="truncate">{item.name}</span>
              {usage > 0 && <span className="text-[11px] text-muted">×{usage}</span>}
            </span>
            <span>{formatListDuration(item.duration)}</span>
            <span className={IF_WIDE}>{formatListResolution(item)}</span>
            <span className={IF_WIDE}>{formatListFps(item)}</span>
            <span className={`truncate ${IF_WIDE}`}>{formatListCodec(item)}</span>
          </button>
        )
      })}
    </div>
  )
}
