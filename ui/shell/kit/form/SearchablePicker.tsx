/*
 * A trigger with a popover that holds a search input, optional category buttons and whatever
 * results the caller renders. Search text, category and results belong to the caller, who does the
 * filtering; only the open state is kept here. The results get a close function, because choosing
 * one does not shut the popover by itself. Enter in the search input clicks the best matching
 * button among the rendered results, so it depends on their titles and on their being buttons.
 */
import { type CSSProperties, type ReactNode, useState } from 'react'
import { searchable } from '@/common/basics'
import { PlainButton } from '../buttons'
import { cx, FIELD_LABEL_CLASS, inputClass } from '../classes'
import { Icon } from '../icons/Icon'
import { PopoverSurface } from '../popover/Popover'
import { usePopoverPosition } from '../popover/usePopoverPosition'

interface SearchablePickerProps {
  label?: ReactNode
  triggerText?: ReactNode
  triggerTextStyle?: CSSProperties
  triggerTag?: ReactNode
  /**
   * Takes the place of the built-in button, and with it of triggerText, triggerTag and disabled.
   * What it renders must call toggle, or nothing opens the popover.
   */
  renderTrigger?: (state: { open: boolean; toggle: () => void }) => ReactNode
  search: string
  onSearchChange: (text: string) => void
  searchPlaceholder?: string
  categories?: readonly { id: string; label: string }[]
  /**
   * Also the key of the result list: another category mounts a new list, which starts scrolled to
   * the top and loses any state its rows had.
   */
  activeCategory?: string
  onCategoryChange?: (id: string) => void
  categoriesScrollable?: boolean
  empty?: boolean
  emptyText?: string
  compact?: boolean
  popoverWidth?: number | string
  align?: 'left' | 'right'
  estimatedHeight?: number
  onOpenChange?: (open: boolean) => void
  disabled?: boolean
  children: (actions: { close: () => void }) => ReactNode
}

export function SearchablePicker(props: SearchablePickerProps) {
  const { align = 'left', estimatedHeight = 320, emptyText = 'Keine Treffer.', compact = false } = props
  const [open, setOpen] = useState(false)
  const change = (next: boolean) => {
    // Closing what is already closed must not reach onOpenChange, which hears only real changes.
    if (next === open) return
    setOpen(next)
    props.onOpenChange?.(next)
  }
  const close = () => change(false)
  const toggle = () => change(!open)
  const popover = usePopoverPosition<HTMLDivElement>(open, close, { align, estimatedHeight })
  // A given width wins; compact leaves the width unset; otherwise the one that came with the
  // position is used.
  const width = props.popoverWidth ?? (compact ? undefined : popover.pos?.width)
  return (
    <div>
      {props.label && <span className={FIELD_LABEL_CLASS}>{props.label}</span>}
      <div ref={popover.triggerRef}>
        {props.renderTrigger ? (
          props.renderTrigger({ open, toggle })
        ) : (
          <PlainButton
            disabled={props.disabled}
            aria-haspopup="dialog"
            aria-expanded={open}
            onClick={toggle}
            className={cx(
              'flex h-9 w-full items-center gap-2 rounded-lg border bg-text/5 px-3 text-left text-[13px] transition-colors',
              'not-disabled:hover:bg-text/8 disabled:opacity-50',
              open ? 'border-accent' : 'border-transparent',
            )}
          >
            <span className="min-w-0 flex-1 truncate" style={props.triggerTextStyle}>
              {props.triggerText}
            </span>
            {props.triggerTag && (
              <span className="shrink-0 rounded-full bg-text/10 px-1.5 text-[11px] leading-4 text-muted">
                {props.triggerTag}
              </span>
            )}
            <Icon name="expand_more" size={16} className="text-muted" />
          </PlainButton>
        )}
      </div>
      <PopoverSurface popover={popover} width={width} role="dialog" className="flex flex-col overflow-hidden">
        <PickerHead {...props} />
        <div key={props.activeCategory} data-found="" className="min-h-0 flex-1 overflow-y-auto p-1">
          {props.empty ? (
            <p className="px-3 py-6 text-center text-[13px] text-muted">{emptyText}</p>
          ) : (
            props.children({ close })
          )}
        </div>
      </PopoverSurface>
    </div>
  )
}

const PickerHead = (props: SearchablePickerProps) => (
  <div className="shrink-0 border-b border-line p-2">
    <input
      type="search"
      autoFocus
      value={props.search}
      placeholder={props.searchPlaceholder ?? 'Suchen…'}
      aria-label={props.searchPlaceholder ?? 'Suchen…'}
      onChange={(event) => props.onSearchChange(event.target.value)}
      onKeyDown={(event) => {
        // Enter that confirms a composed character, as in Japanese input, is not a choice. With a
        // blank search nothing is chosen either, since every title starts with an empty text.
        if (event.key !== 'Enter' || event.nativeEvent.isComposing || !props.search.trim()) return
        event.preventDefault()
        // The popover surface carries this role, so the search stays within this picker even if
        // several are on the page.
        const picker = event.currentTarget.closest('[role=dialog]')!
        // Limited to the result list, as the category buttons lie in the same dialog.
        const found = [...picker.querySelectorAll<HTMLElement>('[data-found] button')]
        const wanted = searchable(props.search.trim())
        // What is only described so, or has a longer name, may come before what is called so.
        const rank = ({ title }: HTMLElement) => (searchable(title).startsWith(wanted) ? 1 / title.length : 0)
        // Titles that start with the search come first, the shorter the better: for "arc", "Arc"
        // ranks 1/3, "Arc wide" 1/8 and "Spark arc" 0. The sort is stable, so where no title fits,
        // the first button shown is clicked; without results nothing happens.
        found.toSorted((a, b) => rank(b) - rank(a))[0]?.click()
      }}
      className={inputClass({ size: 'xs' })}
    />
    {props.categories && props.categories.length > 0 && (
      <div
        className={cx('mt-2 flex flex-wrap gap-1', props.categoriesScrollable && 'max-h-20 overflow-y-auto')}
      >
        {props.categories.map(({ id, label }) => (
          <PlainButton
            key={id}
            aria-pressed={id === props.activeCategory}
            onClick={() => props.onCategoryChange?.(id)}
            className={cx(
              'h-6 rounded-full px-2 text-[11px] transition-colors',
              id === props.activeCategory
                ? 'bg-inverse-surface text-inverse-text'
                : 'bg-text/6 text-muted hover:bg-text/12 hover:text-text',
            )}
          >
            {label}
          </PlainButton>
        ))}
      </div>
    )}
  </div>
)
