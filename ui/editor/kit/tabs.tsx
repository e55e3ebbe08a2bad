/*
 * Draws two kinds of tab rows from the same entries, one underlined and one of round chips.
 * Neither keeps the choice itself: the caller passes the active key and hears of a new one through
 * onChange, so the look changes only once that key comes back. The underlined row consists of
 * plain toggle buttons, while the chips form a tablist that the arrow keys walk through.
 */
import type { KeyboardEvent, ReactNode } from 'react'
import { Icon } from '@/ui/shell/kit'

export interface TabEntry<Key extends string = string> {
  key: Key
  label: ReactNode
  /** An icon's name or an element. */
  icon?: ReactNode
  title?: string
}

/**
 * A string is always taken as an icon's name, so plain text can't serve as the icon itself.
 */
const TabIcon = ({ icon }: { icon: ReactNode }) =>
  typeof icon === 'string' ? <Icon name={icon} size={16} /> : icon

/**
 * A label that is an element has no text to show, so without a title such a tab gets no tooltip.
 */
const tooltip = ({ title, label }: TabEntry) => title ?? (typeof label === 'string' ? label : undefined)

export interface UnderlineTabsProps<Key extends string> {
  tabs?: readonly TabEntry<Key>[]
  activeKey?: Key | null
  onChange: (key: Key) => void
  className?: string
  wrap?: boolean
  trailing?: ReactNode
}

export function UnderlineTabs<Key extends string>({
  tabs = [],
  activeKey,
  onChange,
  className = '',
  wrap = false,
  trailing,
}: UnderlineTabsProps<Key>) {
  return (
    <div className={`flex shrink-0 items-start border-line border-b ${className}`}>
      <div
        className={`flex min-w-0 flex-1 px-1 ${wrap ? 'min-h-9 flex-wrap' : 'h-9 overflow-x-auto [scrollbar-width:none]'}`}
      >
        {tabs.map((tab) => {
          // With no active key, or one that no tab has, none is marked. A click on the active tab
          // still calls onChange.
          const active = tab.key === activeKey
          return (
            <button
              key={tab.key}
              type="button"
              title={tooltip(tab)}
              aria-pressed={active}
              onClick={() => onChange(tab.key)}
              className={`relative flex h-9 shrink-0 items-center gap-1.5 whitespace-nowrap px-2.5 text-xs -outline-offset-2 transition-colors duration-150 ${
                active ? 'font-semibold text-text' : 'text-muted hover:text-text'
              }`}
            >
              {tab.icon && <TabIcon icon={tab.icon} />}
              {tab.label}
              <span
                className={`absolute inset-x-2 bottom-0 h-0.5 origin-center rounded-full bg-accent transition-transform duration-300 ${
                  active ? 'scale-x-100' : 'scale-x-0'
                }`}
              />
            </button>
          )
        })}
      </div>
      {trailing && <div className="flex size-9 shrink-0 items-center justify-center">{trailing}</div>}
    </div>
  )
}

export interface ChipTabsProps<Key extends string> {
  tabs: readonly TabEntry<Key>[]
  activeKey?: Key | null
  onChange: (key: Key) => void
  ariaLabel: string
  className?: string
}

export function ChipTabs<Key extends string>({
  tabs,
  activeKey,
  onChange,
  ariaLabel,
  className = '',
}: ChipTabsProps<Key>) {
  const step = (event: KeyboardEvent<HTMLDivElement>) => {
    // Other keys give undefined and leave before preventDefault, so they keep their usual effect.
    const by = { ArrowRight: 1, ArrowLeft: -1 }[event.key]
    if (!by || tabs.length === 0) return
    event.preventDefault()
    event.stopPropagation()
    const current = tabs.findIndex(({ key }) => key === activeKey)
    // Wraps at both ends: of three tabs, left from the first gives (0 - 1 + 3) % 3 = 2, the last.
    // With none active, right begins at the first and left at the last.
    const next = current < 0 ? (by > 0 ? 0 : tabs.length - 1) : (current + by + tabs.length) % tabs.length
    onChange(tabs[next]!.key)
    // Finds the button by position, which holds because the chips are rendered in the order of
    // tabs.
    event.currentTarget.querySelectorAll<HTMLElement>('[role=tab]')[next]?.focus()
  }
  // Only one chip can be reached with the Tab key; with none active it must be the first, or the
  // keyboard could not get into the row.
  const anyActive = tabs.some(({ key }) => key === activeKey)
  return (
    <div
      role="tablist"
      aria-label={ariaLabel}
      data-owns-keys="ArrowLeft ArrowRight"
      onKeyDown={step}
      className={`flex flex-wrap gap-1 ${className}`}
    >
      {tabs.map((tab, index) => {
        const active = tab.key === activeKey
        return (
          <button
            key={tab.key}
            type="button"
            role="tab"
            aria-selected={active}
            tabIndex={active || (!anyActive && index === 0) ? 0 : -1}
            title={tooltip(tab)}
            onClick={() => onChange(tab.key)}
            className={`flex h-7 items-center gap-1.5 rounded-full px-3 text-xs transition-colors duration-150 ${
              active
                ? 'bg-accent text-on-accent'
                : 'bg-surface-2 text-muted hover:bg-surface-3 hover:text-text'
            }`}
          >
            {tab.icon && <TabIcon icon={tab.icon} />}
            {tab.label}
          </button>
        )
      })}
    </div>
  )
}
