/*
 * Draws one tab of the bins bar, for the root bin, a plain bin or a smart bin, and reports clicks,
 * renames, drops and deletions through callbacks. It changes no project data itself; its own state
 * is only whether the name is being edited and whether a drag is over it. Which callbacks are
 * given decides what the tab can do.
 */
import { type DragEvent, useEffect, useRef, useState } from 'react'
import { TextEntry } from '@/ui/editor/kit'
import { consume, cx, goesByKey, Icon, PlainButton, whileHeld } from '@/ui/shell/kit'
import { hasDraggedMedium, readDraggedMedia } from '../cards/drag'

/**
 * A missing callback takes the ability away: without onDelete there is no delete button, without
 * onRename a plain tab ignores double click and F2. smart sends those two gestures to onEdit
 * instead.
 */
interface BinTabProps {
  id: string
  label: string
  icon: string
  active: boolean
  count?: number
  smart?: boolean
  /** Of its icon. */
  color?: string
  /** Made while the bar is there: it comes into view. */
  isNew?: boolean
  /** Just made by hand: the next keys are its name. */
  asksForName?: boolean
  onSelect: (id: string) => void
  onDropMedia?: (mediaIds: readonly string[]) => void
  onRename?: (name: string) => void
  onDelete?: () => void
  onEdit?: () => void
}

export function BinTab({
  id,
  label,
  icon,
  active,
  count,
  smart = false,
  color,
  isNew = false,
  asksForName = false,
  onSelect,
  onDropMedia,
  onRename,
  onDelete,
  onEdit,
}: BinTabProps) {
  // While this is true, the delete button and the goesByKey handlers are left off, so keys typed
  // into the name cannot reach onDelete.
  const [renaming, setRenaming] = useState(false)
  const [over, setOver] = useState(false)
  const tab = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a tab is new once
  useEffect(() => {
    // With an empty dependency list this runs on mount only; tabs that are already there do not
    // scroll when isNew later turns true.
    if (isNew) tab.current?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  }, [])
  useEffect(() => {
    // Only true has an effect, so the name field stays open when BinsBar takes the request back
    // right after.
    if (asksForName) setRenaming(true)
  }, [asksForName])
  const takesDrops = Boolean(onDropMedia) && !smart
  const title = smart
    ? 'Smart-Bin — Doppelklick zum Bearbeiten'
    : onRename
      ? 'Doppelklick zum Umbenennen · Medien hierher ziehen'
      : 'Alle Medien'

  const dragOver = (event: DragEvent) => {
    if (!takesDrops || !hasDraggedMedium(event)) return
    // Makes the tab a valid drop target; smart tabs and drags without media have returned before
    // this.
    event.preventDefault()
    event.dataTransfer.dropEffect = 'move'
    setOver(true)
  }
  const drop = (event: DragEvent) => {
    setOver(false)
    if (!takesDrops) return
    const mediaIds = readDraggedMedia(event)
    // A drop without media, such as files from outside, goes on untouched to the elements around
    // the tab.
    if (mediaIds.length === 0) return
    consume(event)
    onDropMedia?.(mediaIds)
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only takes drops
    <div
      ref={tab}
      className={cx(
        'group/bin flex h-7 shrink-0 items-center rounded-full border text-xs transition-colors',
        active ? 'border-transparent bg-accent/18 text-accent' : 'border-transparent bg-text/6 text-muted',
        over && 'border-accent!',
      )}
      {...(onDelete && !renaming && goesByKey(onDelete))}
      {...whileHeld(dragOver)}
      onDragLeave={() => setOver(false)}
      onDrop={drop}
    >
      {renaming ? (
        <span className="px-2">
          <TextEntry
            initial={label}
            label="Name des Bins"
            onCommit={(name) => onRename?.(name)}
            onClose={() => setRenaming(false)}
            className="h-5 w-24 px-1 text-xs"
          />
        </span>
      ) : (
        <PlainButton
          title={title}
          aria-pressed={active}
          onClick={() => onSelect(id)}
          onDoubleClick={() => (smart ? onEdit?.() : onRename && setRenaming(true))}
          onKeyDown={(event) => {
            // F2 does by key what a double click does.
            if (event.key === 'F2') smart ? onEdit?.() : onRename && setRenaming(true)
          }}
          className="flex h-7 items-center gap-1.5 rounded-full px-2.5 hover:text-text"
        >
          <Icon name={icon} size={14} style={{ color }} />
          <span className="max-w-30 truncate">{label}</span>
          {count !== undefined && <span className="font-mono text-[11px] opacity-90">{count}</span>}
        </PlainButton>
      )}
      {onDelete && !renaming && (
        <PlainButton
          title={smart ? 'Smart-Bin löschen' : 'Bin löschen'}
          aria-label={`${smart ? 'Smart-Bin' : 'Bin'} ${label} löschen`}
          onClick={onDelete}
          className="-ml-1.5 hidden size-6 items-center justify-center rounded-full hover:text-error focus-visible:flex group-focus-within/bin:flex group-hover/bin:flex"
        >
          <Icon name="close" size={12} />
        </PlainButton>
      )}
    </div>
  )
}
