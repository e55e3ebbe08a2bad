import type { MediaItem } from '@/common/project'
import { stretchOfMedium } from '@/common/timeline'
import { cx, Icon, PlainButton } from '@/ui/shell/kit'
import { FileBadge } from './badges'
import { useMediaClicks } from './clicks'
import { startMediaDrag } from './drag'
import type { MediaCardProps } from './MediaCard'
import { keysOfChosen } from './selection'
import { formatListCodec, formatListDuration, formatListFps, formatListResolution } from './texts'

const MEDIA_TYPE_ICONS: Record<string, string> = { video: 'videocam', image: 'image', audio: 'music_note' }
const ROW = 'flex h-7 items-center gap-2 px-2 text-right text-[11px] text-muted'
/** A narrow panel has room for names and lengths only. */
const IF_WIDE = 'hidden truncate @md:block'
/** What a file is like, beside its name: the head, its look, and the cell. */
const COLUMNS: readonly [string, string, (item: MediaItem) => string][] = [
  ['Dauer', 'w-13', (item) => formatListDuration(stretchOfMedium(item).length)],
  ['Auflösung', `w-20 ${IF_WIDE}`, formatListResolution],
  ['fps', `w-10 ${IF_WIDE}`, formatListFps],
  ['Codec', `w-14 ${IF_WIDE}`, formatListCodec],
]
const besideName = (text: (...column: (typeof COLUMNS)[number]) => string) =>
  COLUMNS.map((column) => (
    <span key={column[0]} className={`shrink-0 ${column[1]}`}>
      {text(...column)}
    </span>
  ))

const MediaRow = ({ item, selected, usage, onContextMenu, ...clicks }: MediaCardProps) => (
  <PlainButton
    data-media-id={item.id}
    {...keysOfChosen(selected)}
    draggable
    title={`${item.name} — Klick: zur Timeline, Doppelklick: Quellmonitor`}
    aria-pressed={selected}
    onDragStart={(event) => startMediaDrag(event, item)}
    {...useMediaClicks({ item, ...clicks })}
    onContextMenu={(event) => onContextMenu(item, event)}
    className={cx(
      ROW,
      'w-full rounded font-mono -outline-offset-2 hover:bg-text/5',
      selected && 'bg-accent/18!',
    )}
  >
    <span className="flex min-w-0 flex-1 items-center gap-2 font-sans text-text text-xs">
      <Icon name={MEDIA_TYPE_ICONS[item.type] ?? 'draft'} size={14} className="text-muted" />
      <span className="truncate">{item.name}</span>
      <FileBadge item={item} />
      {usage > 0 && <span className="text-[11px] text-muted">×{usage}</span>}
    </span>
    {besideName((_head, _look, cell) => cell(item))}
  </PlainButton>
)

/** The same media in rows, with what their files are like. */
export const MediaListView = ({ cards }: { cards: readonly MediaCardProps[] }) => (
  <div className="@container text-xs">
    <div className={ROW}>
      <span className="flex-1 text-left">Name</span>
      {besideName((head) => head)}
    </div>
    {cards.map((card) => (
      <MediaRow key={card.item.id} {...card} />
    ))}
  </div>
)
