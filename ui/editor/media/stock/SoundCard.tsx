/*
 * Draws one sound hit with its preview, facts and buttons. The card keeps no state and imports
 * nothing itself: what is busy or starred comes in as props, and clicks go back through the
 * callbacks.
 */
import type { StockItem } from '@/making/stock'
import { formatDuration } from '@/making/world/proxy'
import { IconButton, SmallButton, StarButton } from '@/ui/shell/kit'
import { SoundButton } from '../cards/audioPlayer'

interface SoundCardProps {
  item: StockItem
  /**
   * Locks both the download and the timeline button, as either would start an import of the same
   * hit. The star stays usable.
   */
  isBusy: boolean
  isFavorite: boolean
  onStar: () => void
  onDownload: () => void
  /**
   * Called for the first click of a double click only: detail is 1 and then 2. A press by keyboard
   * has detail 0 and counts.
   */
  onTimeline: () => void
}

/**
 * The artist goes before the user, and with neither the line shows the length alone. Of the tags,
 * the first two are shown at most.
 */
export function SoundCard({ item, isBusy, isFavorite, onStar, onDownload, onTimeline }: SoundCardProps) {
  const by = item.artist ?? item.user
  return (
    <li className="flex min-w-0 flex-col gap-1.5 rounded-lg bg-surface-2 p-2 transition-shadow hover:ring-1 hover:ring-accent/40">
      <div className="flex items-center gap-2">
        <SoundButton sound={{ id: item.id, name: item.title, type: 'audio', url: item.preview }} />
        <span className="min-w-0 flex-1">
          <span title={item.title} className="block truncate text-xs">
            {item.title}
          </span>
          <span className="block truncate text-[11px] text-muted">
            {formatDuration(item.duration ?? 0)}
            {by && ` · ${by}`}
          </span>
        </span>
      </div>
      {item.tags && item.tags.length > 0 && (
        <p className="truncate text-[11px] text-muted">{item.tags.slice(0, 2).join(' · ')}</p>
      )}
      <div className="flex items-center gap-1">
        <StarButton isOn={isFavorite} onToggle={onStar} title="Favorit" />
        <IconButton
          icon={isBusy ? 'progress_activity' : 'download'}
          size="xs"
          title="Herunterladen"
          disabled={isBusy}
          className={isBusy ? 'animate-spin' : undefined}
          onClick={onDownload}
        />
        <SmallButton
          variant="primary"
          title="Zur Timeline hinzufügen"
          disabled={isBusy}
          className="ml-auto h-6! px-2.5! text-[11px]!"
          onClick={({ detail }) => detail < 2 && onTimeline()}
        >
          Timeline
        </SmallButton>
      </div>
    </li>
  )
}

/**
 * Falls to one column by the width of the container, not of the window, so it needs an ancestor
 * that is a container.
 */
export const SOUND_GRID = 'grid grid-cols-2 gap-2 @max-md:grid-cols-1'
