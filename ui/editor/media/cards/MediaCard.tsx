import { memo } from 'react'
import { awaitsProxy } from '@/common/media'
import type { MediaItem } from '@/common/project'
import { stretchOfMedium } from '@/common/timeline'
import { useThumbnail } from '@/ui/editor/kit'
import { useEditor } from '@/ui/editor/state'
import { cx, Icon, PlainButton, Spinner } from '@/ui/shell/kit'
import { deleteMedia } from './actions'
import { MediaBadges, UsageBadge } from './badges'
import { type MediaClicks, useMediaClicks } from './clicks'
import { startMediaDrag } from './drag'
import { keysOfChosen } from './selection'
import { formatListDuration } from './texts'

function Picture({ item }: { item: MediaItem }) {
  if (item.thumbnail)
    return (
      <img
        src={item.thumbnail}
        alt=""
        draggable={false}
        decoding="async"
        className="size-full object-cover"
      />
    )
  return (
    <span
      className="flex size-full flex-col items-center justify-center gap-1 text-muted text-[11px]"
      style={{ background: item.color && `color-mix(in srgb, ${item.color} 25%, transparent)` }}
    >
      {awaitsProxy(item) ? (
        <>
          <Spinner size={16} inline /> Proxy…
        </>
      ) : (
        <Icon name={item.type === 'image' ? 'image' : 'movie'} size={24} />
      )}
    </span>
  )
}

export interface MediaCardProps extends MediaClicks {
  selected: boolean
  usage: number
  onContextMenu: (item: MediaItem, event: React.MouseEvent) => void
}

export const MediaCard = memo(function MediaCard(props: MediaCardProps) {
  const { item, selected, usage, onSelect, onActivate, onContextMenu } = props
  const editor = useEditor()
  const { length } = stretchOfMedium(item)
  useThumbnail(item)
  const clicks = useMediaClicks({ item, onSelect, onActivate })

  return (
    <div
      data-media-id={item.id}
      {...keysOfChosen(selected)}
      className="group/card relative min-w-0 [contain-intrinsic-size:auto_120px] [content-visibility:auto]"
    >
      <PlainButton
        draggable
        title={`${item.name} — Klick: zur Timeline, Doppelklick: Quellmonitor`}
        aria-label={`${item.name} zur Timeline hinzufügen`}
        onDragStart={(event) => startMediaDrag(event, item)}
        {...clicks}
        onContextMenu={(event) => onContextMenu(item, event)}
        className={cx(
          'group/face relative block w-full rounded-lg text-left outline-none transition-colors',
          selected && 'bg-accent/20',
        )}
      >
        <span className="relative block aspect-square overflow-hidden rounded-lg bg-surface-3">
          <Picture item={item} />
          <span className="absolute inset-x-1 top-1 flex flex-wrap gap-1">
            <MediaBadges item={item} />
          </span>
          <span className="absolute inset-x-1 bottom-1 flex items-center gap-1">
            <span className="flex rounded bg-scrim p-0.5 text-text">
              <Icon name={item.type === 'image' ? 'image' : 'movie'} size={12} />
            </span>
            <UsageBadge count={usage} />
            {length ? (
              <span className="ml-auto rounded bg-scrim px-1 font-mono text-[11px] text-text leading-4">
                {formatListDuration(length)}
              </span>
            ) : null}
          </span>
        </span>
        <span className="block truncate px-1 py-1 text-[11px] text-muted">{item.name}</span>
        {/* Lines around a card are cut off where only visible cards are drawn. */}
        <span
          className={cx(
            'pointer-events-none absolute inset-0 rounded-lg ring-accent ring-inset group-focus-visible/face:ring-2',
            selected && 'ring-2',
          )}
        />
      </PlainButton>
      <PlainButton
        title="Löschen"
        aria-label={`${item.name} löschen`}
        onClick={() => void deleteMedia(editor, [item.id])}
        className="absolute top-1 right-1 flex size-6 items-center justify-center rounded-full bg-scrim text-text opacity-0 transition-opacity hover:text-error focus-visible:opacity-100 group-hover/card:opacity-100"
      >
        <Icon name="delete" size={14} />
      </PlainButton>
    </div>
  )
})
