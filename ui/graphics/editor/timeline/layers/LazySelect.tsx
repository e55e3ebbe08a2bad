import { useState } from 'react'
import { cx, Icon, type MenuEntry, MenuPopover, usePopoverPosition } from '@/ui/shell/kit'

interface LazySelectProps {
  label: string
  shown: string
  disabled: boolean
  isPlain?: boolean
  /** Asked for when the list opens: hundreds of layers would have as many lists. */
  entries: () => MenuEntry[]
}

export function LazySelect({ label, shown, disabled, isPlain = false, entries }: LazySelectProps) {
  const [list, setList] = useState<MenuEntry[] | null>(null)
  const popover = usePopoverPosition(list !== null, () => setList(null), {
    estimatedHeight: Math.min(320, (list?.length ?? 0) * 32 + 10),
  })
  return (
    <>
      <button
        ref={popover.triggerRef}
        type="button"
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
      </button>
      <MenuPopover
        open={list !== null}
        popover={popover}
        entries={list ?? []}
        onClose={() => setList(null)}
        label={label}
        width={240}
      />
    </>
  )
}
