/*
 * Shows the current choice on a button and asks for the menu's entries at the click that opens it.
 * `list` holds both the entries and the open state, null meaning closed, so the entries are a
 * snapshot that isn't rebuilt while the menu is open. `OpenList` is mounted only for that time, so
 * its hooks start afresh at each opening.
 */
import { useLayoutEffect, useRef, useState } from 'react'
import { cx, Icon, type MenuEntry, MenuPopover, PlainButton, usePopoverPosition } from '@/ui/shell/kit'

interface LazySelectProps {
  label: string
  shown: string
  disabled: boolean
  isPlain?: boolean
  /** Asked for when the list opens: hundreds of layers would have as many lists. */
  entries: () => MenuEntry[]
}

/** A choice that costs nothing while it is closed. */
export function LazySelect({ label, shown, disabled, isPlain = false, entries }: LazySelectProps) {
  const [list, setList] = useState<MenuEntry[] | null>(null)
  const trigger = useRef<HTMLButtonElement>(null)
  return (
    <>
      <PlainButton
        ref={trigger}
        aria-label={label}
        aria-haspopup="menu"
        aria-expanded={list !== null}
        title={shown}
        disabled={disabled}
        onClick={() => setList(list ? null : entries())}
        className={cx(
          'flex h-6 w-full min-w-0 items-center rounded-md px-1.5 text-left text-xs disabled:opacity-40',
          'not-disabled:hover:bg-text/8',
          isPlain ? 'text-muted' : 'bg-text/5',
        )}
      >
        <span className="min-w-0 flex-1 truncate">{shown}</span>
        <Icon name="expand_more" size={14} className="text-muted" />
      </PlainButton>
      {list && (
        <OpenList label={label} entries={list} trigger={trigger.current} onClose={() => setList(null)} />
      )}
    </>
  )
}

interface OpenListProps {
  label: string
  entries: MenuEntry[]
  trigger: HTMLButtonElement | null
  onClose: () => void
}

function OpenList({ label, entries, trigger, onClose }: OpenListProps) {
  // The height is a guess from the number of entries, capped at 320: five give 5 * 32 + 10 = 170,
  // and ten would give 330 and are cut to 320. The button is already in the page when the list
  // mounts, so its rectangle can be measured during render.
  const popover = usePopoverPosition(true, onClose, {
    estimatedHeight: Math.min(320, entries.length * 32 + 10),
    anchor: trigger?.getBoundingClientRect(),
  })
  // A press on the button closes the list by the button itself.
  useLayoutEffect(() => {
    // The button belongs to the parent component, so the hook's ref has to be filled by hand; a
    // layout effect does it before the browser paints.
    popover.triggerRef.current = trigger
  }, [popover.triggerRef, trigger])
  return <MenuPopover open popover={popover} entries={entries} onClose={onClose} label={label} width={240} />
}
