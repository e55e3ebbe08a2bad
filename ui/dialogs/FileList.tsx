/*
 * Draws a sortable list of folder entries and reports clicks, double clicks and keys to its
 * parent, which holds the selection and the sort order. Keys and clicks lead to one function that
 * brings the row into view and hands a new set of names upwards; the choice shows once that set
 * returns as a prop. Only the scroll position, the row last reached, the start of a range and the
 * letters typed so far are kept here. Rows are placed by index times a fixed height, so scroll
 * position and index can be worked out from each other.
 */
import { type KeyboardEvent, type MouseEvent, useEffect, useRef, useState } from 'react'
import { formatBytes } from '@/common/basics'
import type { FolderEntry } from '@/common/dialogs'
import { mediaKindOf } from '@/common/media'
import { consume, cx, Icon, PlainButton, toggled, typedIndex, whenResized } from '@/ui/shell/kit'
import type { SortKey } from './entries'

/**
 * Height of a row in pixels. It has to agree with the h-7 class on the rows, 28px at the usual
 * root font size, or they would overlap or leave gaps.
 */
const ROW = 28
const SPARE_ROWS = 8
const KIND_ICONS = { video: 'movie', audio: 'music_note', image: 'image' } as const
const dateFormat = new Intl.DateTimeFormat('de-DE', { dateStyle: 'medium', timeStyle: 'short' })
const COLUMNS = 'grid grid-cols-[minmax(0,1fr)_88px_152px] items-center gap-3 px-3'

const HEADS: { key: SortKey; label: string; className?: string }[] = [
  { key: 'name', label: 'Name' },
  { key: 'size', label: 'Größe', className: 'justify-end' },
  { key: 'modifiedAt', label: 'Geändert' },
]

/**
 * The order of entries is the order shown, and the indexes in this component refer to it. Files
 * are known by name in the selection, so names must be unique within a folder.
 */
interface Props {
  entries: readonly FolderEntry[]
  selected: ReadonlySet<string>
  multiple: boolean
  sortBy: SortKey
  descending: boolean
  onSort(key: SortKey): void
  onSelect(names: ReadonlySet<string>): void
  onOpen(entry: FolderEntry): void
}

const iconOf = ({ name, isFolder }: FolderEntry) => {
  const kind = mediaKindOf(name)
  // Asked before the kind, so that a folder named "Reise.mp4" still looks like a folder.
  if (isFolder) return 'folder'
  return kind ? KIND_ICONS[kind] : 'draft'
}

/** Only the rows in sight are drawn: folders of footage can hold thousands of files. */
export function FileList(props: Props) {
  const { entries, selected, multiple, sortBy, descending, onSort, onSelect, onOpen } = props
  const box = useRef<HTMLDivElement>(null)
  // The height of 600 serves the first drawing, before the box has been measured.
  const [scroll, setScroll] = useState({ top: 0, height: 600 })
  // An index, not a name: after sorting or opening another folder it may point at a different row,
  // so it counts only while that row is chosen.
  const [reached, setReached] = useState(0)
  const isChosen = (entry?: FolderEntry) => entry !== undefined && selected.has(entry.name)
  // Enter takes nothing that isn't seen to be chosen, and the arrows begin at the first one.
  const active = isChosen(entries[reached]) ? reached : entries.findIndex(isChosen)
  // Name of the entry where a Shift range begins. A name still finds its row after the list is
  // sorted anew, which an index would not.
  const anchor = useRef('')
  const typed = useRef({ text: '', at: 0 })

  // biome-ignore lint/correctness/useExhaustiveDependencies: another folder starts at its top
  useEffect(() => {
    // Runs before the effect that reveals a single selected file, because effects run in the order
    // they are written; the other way round the list would jump back to its top.
    box.current?.scrollTo(0, 0)
    // Takes the focus only when nothing else has it, so that somebody typing in a field isn't
    // interrupted.
    if (document.activeElement === document.body) box.current?.focus()
  }, [entries])
  useEffect(() => {
    const element = box.current!
    return whenResized(element, () => setScroll({ top: element.scrollTop, height: element.clientHeight }))
  }, [])

  // Scrolls no further than needed. With a box 280 high at scroll position 0, row 12 spans 336 to
  // 364, so the list moves to 84; a row in full view moves nothing.
  const reveal = (index: number) => {
    setReached(index)
    const top = index * ROW
    const { scrollTop, clientHeight } = box.current!
    if (top < scrollTop) box.current!.scrollTop = top
    if (top + ROW > scrollTop + clientHeight) box.current!.scrollTop = top + ROW - clientHeight
  }
  // Someone else may select a file, such as one whose path was typed.
  // biome-ignore lint/correctness/useExhaustiveDependencies: only another selection is worth a move
  useEffect(() => {
    if (selected.size === 1 && active >= 0) reveal(active)
  }, [selected, entries])

  const choose = (index: number, { extend = false, toggle = false } = {}) => {
    const entry = entries[index]
    // Also catches an index outside the list, as in an empty folder.
    if (!entry) return
    reveal(index)
    if (multiple && extend) {
      // Without a selection the range starts at row 0. An anchor that is no longer listed gives
      // -1, which the next line raises to 0. From an anchor at 5 to a click at 2, rows 2 to 5 are
      // taken.
      const start = selected.size && entries.findIndex(({ name }) => name === anchor.current)
      const [from, to] = [Math.max(0, Math.min(start, index)), Math.max(start, index)]
      return onSelect(new Set(entries.slice(from, to + 1).map(({ name }) => name)))
    }
    // Not reached when a range is extended: further Shift steps grow or shrink it from the same
    // start.
    anchor.current = entry.name
    onSelect(multiple && toggle ? toggled(selected, entry.name) : new Set([entry.name]))
  }

  // Letters add up while each follows the last within 800 ms: "c" at 0, "l" at 500 and "i" at 1200
  // search for "cli". After a longer pause the search begins anew.
  const findTyped = (key: string) => {
    const now = Date.now()
    typed.current = {
      text: (now - typed.current.at < 800 ? typed.current.text : '') + key.toLowerCase(),
      at: now,
    }
    const names = entries.map(({ name }) => name.toLowerCase())
    choose(typedIndex(names, active, typed.current.text))
  }

  const onKeyDown = (event: KeyboardEvent) => {
    // The beginning of a path, which has a field of its own.
    if (event.key === '/') return
    // One row less than fits, so that a row of the old page stays in sight: 600 / 28 gives 21,
    // hence steps of 20. In a very low box it is still 1.
    const page = Math.max(1, Math.floor(scroll.height / ROW) - 1)
    // With nothing chosen, active is -1: ArrowDown leads to row 0, and the negative targets are
    // raised to 0 below.
    const targets: Record<string, number> = {
      ArrowDown: active + 1,
      ArrowUp: active - 1,
      PageDown: active + page,
      PageUp: active - page,
      Home: 0,
      End: entries.length - 1,
    }
    const target = targets[event.key]
    // Compared with undefined because 0 is a real target.
    if (target !== undefined) {
      choose(Math.max(0, Math.min(entries.length - 1, target)), { extend: event.shiftKey })
    } else if (event.key === 'Enter' && entries[active]) onOpen(entries[active])
    else if (event.key.length === 1 && !event.ctrlKey && !event.metaKey && !event.altKey) findTyped(event.key)
    else return
    // Only keys that were acted on get here; the others have returned and keep their usual effect.
    consume(event)
  }

  const onClick = (event: MouseEvent, index: number) =>
    choose(index, { extend: event.shiftKey, toggle: event.ctrlKey || event.metaKey })

  // At scroll position 1000 and height 600, rows 27 to 65 are drawn: 35 - 8 up to, but without, 58
  // + 8. An end past the list does no harm to slice.
  const first = Math.max(0, Math.floor(scroll.top / ROW) - SPARE_ROWS)
  const last = Math.ceil((scroll.top + scroll.height) / ROW) + SPARE_ROWS

  return (
    <div className="flex min-h-0 flex-1 flex-col">
      <div className={cx(COLUMNS, 'h-7 border-line border-b text-[11px] text-muted')}>
        {HEADS.map(({ key, label, className }) => (
          <PlainButton
            key={key}
            // The keys stay with what is chosen.
            onMouseDown={(event) => event.preventDefault()}
            onClick={() => onSort(key)}
            className={cx('flex items-center gap-1 hover:text-text', className)}
          >
            {label}
            {sortBy === key && <Icon name={descending ? 'arrow_downward' : 'arrow_upward'} size={12} />}
          </PlainButton>
        ))}
      </div>
      <div
        ref={box}
        role="listbox"
        aria-label="Dateien"
        aria-multiselectable={multiple}
        aria-activedescendant={entries[active] ? `entry-${active}` : undefined}
        tabIndex={0}
        className="min-h-0 flex-1 overflow-y-auto focus-visible:outline-none"
        onScroll={({ currentTarget }) =>
          setScroll({ top: currentTarget.scrollTop, height: currentTarget.clientHeight })
        }
        onKeyDown={onKeyDown}
      >
        <div className="relative" style={{ height: entries.length * ROW }}>
          {entries.slice(first, last).map((entry, offset) => {
            // Back from the place in the drawn slice to the place in the whole list, which
            // position, id and clicks need.
            const index = first + offset
            const isSelected = isChosen(entry)
            return (
              // biome-ignore lint/a11y/useKeyWithClickEvents: the list handles the keys
              <div
                key={entry.name}
                id={`entry-${index}`}
                role="option"
                aria-selected={isSelected}
                tabIndex={-1}
                title={entry.name}
                className={cx(
                  COLUMNS,
                  'absolute inset-x-0 h-7 text-[12px]',
                  isSelected ? 'bg-accent/20 text-text' : 'text-text hover:bg-text/5',
                )}
                style={{ top: index * ROW }}
                onClick={(event) => onClick(event, index)}
                onDoubleClick={() => onOpen(entry)}
              >
                <span className="flex min-w-0 items-center gap-2">
                  <Icon
                    name={iconOf(entry)}
                    size={16}
                    className={entry.isFolder ? 'text-accent' : 'text-muted'}
                  />
                  <span className="truncate">{entry.name}</span>
                </span>
                <span className="text-right text-muted tabular-nums">
                  {entry.isFolder ? '' : formatBytes(entry.size)}
                </span>
                <span className="truncate text-muted tabular-nums">
                  {dateFormat.format(entry.modifiedAt)}
                </span>
              </div>
            )
          })}
        </div>
      </div>
    </div>
  )
}
