import { memo } from 'react'
import { stretchOfMedium } from '@/common/timeline'
import { useEditor } from '@/ui/editor/state'
import { alone, cx, SmallButton, SmallIconButton } from '@/ui/shell/kit'
import { addMediaToTimeline, deleteMedia } from './actions'
import { SoundButton } from './audioPlayer'
import { FileBadge, UsageBadge } from './badges'
import { startMediaDrag } from './drag'
import type { MediaCardProps } from './MediaCard'
import { keysOfChosen } from './selection'
import { formatListDuration } from './texts'

export const AudioMediaCard = memo(function AudioMediaCard(props: MediaCardProps) {
  const { item, selected, usage, onSelect, onActivate, onContextMenu } = props
  const editor = useEditor()
  const { length } = stretchOfMedium(item)
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: its buttons do the same by keyboard
    <div
      data-media-id={item.id}
      {...keysOfChosen(selected)}
      tabIndex={-1}
      draggable
      onDragStart={(event) => startMediaDrag(event, item)}
      onClick={(event) => onSelect(item, event)}
      onDoubleClick={(event) => !(event.target as Element).closest('button') && onActivate(item, event)}
      onContextMenu={(event) => onContextMenu(item, event)}
      className={cx(
        'group/card flex min-w-0 flex-col gap-1.5 rounded-lg bg-surface-2 p-2 outline-none transition-shadow hover:ring-1 hover:ring-accent/40',
        selected && 'ring-2! ring-accent!',
      )}
    >
      <div className="flex items-center gap-2">
        <SoundButton sound={item} />
        <span title={item.name} className="min-w-0 flex-1 truncate text-xs">
          {item.name}
        </span>
        <FileBadge item={item} />
        <UsageBadge count={usage} />
      </div>
      <div className="flex items-center gap-1 text-[11px] text-muted">
        <span className="font-mono">{length ? formatListDuration(length) : '--:--'}</span>
        {item.source && <span className="truncate">· {item.source}</span>}
        <span className="ml-auto" />
        <SmallIconButton
          icon="delete"
          title="Löschen"
          onClick={alone(() => void deleteMedia(editor, [item.id]))}
        />
        <SmallButton
          title="Zur Timeline hinzufügen"
          className="h-6! px-2.5! text-[11px]!"
          onClick={alone(({ detail }) => detail < 2 && addMediaToTimeline(editor, item.id))}
        >
          Timeline
        </SmallButton>
      </div>
    </div>
  )
})
