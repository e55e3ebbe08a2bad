import { stretchOfMedium } from '@/common/timeline'
import { cx, Icon } from '@/ui/shell/kit'
import { FileBadge } from './badges'
import { useMediaClicks } from './clicks'
import { startMediaDrag } from './drag'
import type { MediaCardProps } from './MediaCard'
import { keysOfChosen } from './selection'
import { formatListCodec, formatListDuration, formatListFps, formatListResolution } from './texts'

const MEDIA_TYPE_ICONS: Record<string, string> = { video: 'videocam', image: 'image', audio: 'music_note' }
/** A narrow panel has room for names and lengths only. */
const COLUMNS =
  'grid grid-cols-[minmax(0,1fr)_52px] items-center gap-2 px-2 @md:grid-cols-[minmax(0,1fr)_52px_80px_40px_56px]'
const IF_WIDE = 'hidden @md:block'

function MediaRow({ item, selected, usage, onContextMenu, ...clicks }: MediaCardProps) {
  return (
    <button
      type="button"
      data-media-id={item.id}
      {...keysOfChosen(selected)}
      draggable
      title={`${item.name} — Klick: zur Timeline, Doppelklick: Quellmonitor`}
      aria-pressed={selected}
      onDragStart={(event) => startMediaDrag(event, item)}
      {...useMediaClicks({ item, ...clicks })}
      onContextMenu={(event) => onContextMenu(item, event)}
      className={cx(
        COLUMNS,
        'h-7 w-full rounded text-right font-mono text-[11px] text-muted -outline-offset-2 hover:bg-text/5',
        selected && 'bg-accent/18!',
      )}
    >
      <span className="flex min-w-0 items-center gap-2 font-sans text-text text-xs">
        <Icon name={MEDIA_TYPE_ICONS[item.type] ?? 'draft'} size={14} className="text-muted" />
        <span className="truncate">{item.name}</span>
        <FileBadge item={item} />
        {usage > 0 && <span className="text-[11px] text-muted">×{usage}</span>}
      </span>
      <span>{formatListDuration(stretchOfMedium(item).length)}</span>
      <span className={IF_WIDE}>{formatListResolution(item)}</span>
      <span className={IF_WIDE}>{formatListFps(item)}</span>
      <span className={`truncate ${IF_WIDE}`}>{formatListCodec(item)}</span>
    </button>
  )
}

/** The same media in rows, with what their files are like. */
export const MediaListView = ({ cards }: { cards: readonly MediaCardProps[] }) => (
  <div className="@container text-xs">
    <div className={`${COLUMNS} h-7 text-right text-[11px] text-muted`}>
      <span className="text-left">Name</span>
      <span>Dauer</span>
      <span className={IF_WIDE}>Auflösung</span>
      <span className={IF_WIDE}>fps</span>
      <span className={IF_WIDE}>Codec</span>
    </div>
    {cards.map((card) => (
      <MediaRow key={card.item.id} {...card} />
    ))}
  </div>
)
