/*
 * Draws rows of choices whose active key belongs to the parent: a press or an arrow key only
 * reports a key, and the row changes when the parent renders with it. The category row is made of
 * pressed or unpressed buttons, while the underlined and the chip row share one tab component and
 * the arrow keys. The underlined row can also measure itself and reduce inactive tabs to their
 * icons when the labels don't fit.
 */
import { type KeyboardEvent, type ReactNode, type RefObject, useLayoutEffect, useRef, useState } from 'react'
import { PlainButton } from './buttons'
import { cx } from './classes'
import { consume, whenResized } from './events'
import { drawIcon, type IconLike } from './form/Dropdown'
import { ScrollRow } from './ScrollRow'

interface CategoryTabsProps {
  categories?: readonly { id: string; label: ReactNode }[]
  activeId?: string
  onSelect: (id: string) => void
  trailing?: ReactNode
  className?: string
}

/**
 * Pressing the active category reports its id again, so whether that clears the choice is up to
 * the parent. What trails stands outside the scrolling row and stays in view.
 */
export const CategoryTabs = ({
  categories = [],
  activeId,
  onSelect,
  trailing,
  className,
}: CategoryTabsProps) => (
  <div className={cx('flex items-center gap-2', className)}>
    <ScrollRow className="gap-1">
      {categories.map(({ id, label }) => (
        <PlainButton
          key={id}
          aria-pressed={id === activeId}
          onClick={() => onSelect(id)}
          className={cx(
            'h-8 shrink-0 rounded-lg px-3 text-xs font-medium whitespace-nowrap transition-colors',
            id === activeId
              ? 'bg-inverse-surface text-inverse-text'
              : 'bg-text/6 text-muted hover:bg-text/10 hover:text-text',
          )}
        >
          {label}
        </PlainButton>
      ))}
    </ScrollRow>
    {trailing}
  </div>
)

/**
 * The key must be unique in its row: it is the React key, decides which tab is active and tells
 * the arrows where they are. Only a tab with an icon can give up its label in a narrow row.
 */
export interface TabEntry {
  key: string
  label: ReactNode
  icon?: IconLike
  title?: string
}

/** Left and right arrow, counted from the active tab, around both ends. */
function selectByArrow(
  event: KeyboardEvent<HTMLElement>,
  tabs: readonly TabEntry[],
  activeKey: string | undefined,
  onChange: (key: string) => void,
) {
  const step = event.key === 'ArrowRight' ? 1 : event.key === 'ArrowLeft' ? -1 : 0
  // Other keys pass through untouched, and so does an arrow that something inside the row has
  // already handled.
  if (step === 0 || tabs.length === 0 || event.defaultPrevented) return
  consume(event)
  const current = tabs.findIndex(({ key }) => key === activeKey)
  // Adding the length keeps the remainder from going negative: of three tabs, left from the first
  // gives (0 - 1 + 3) % 3 = 2, the last. Without an active tab, right begins at the first and left
  // at the last.
  const next = current < 0 ? (step > 0 ? 0 : tabs.length - 1) : (current + step + tabs.length) % tabs.length
  onChange(tabs[next]!.key)
  // Found by position, so the tabs must be drawn in the order of the array. The focus can go to a
  // tab that is still at tabIndex -1.
  event.currentTarget.querySelectorAll<HTMLElement>('[role="tab"]')[next]?.focus()
}

/** Bold letters are wider, and another tab may get them. */
const BOLD_ROOM = 8

/** The width of a row's tabs when each shows its whole label, also where one has given way. */
const wholeWidth = (row: HTMLElement) =>
  [...row.children].reduce((sum, tab) => {
    // What a label hides is added to its tab: one that shows 60 of 85 pixels adds 25. Labels that
    // aren't plain strings have no such span, so their tab counts as it is.
    const label = tab.querySelector('.truncate')
    return sum + tab.clientWidth + (label ? label.scrollWidth - label.clientWidth : 0)
  }, BOLD_ROOM)

/** Whether the tabs need more room than their row has when each shows its whole label. */
function useTooNarrow(row: RefObject<HTMLElement | null>, tabs: readonly TabEntry[], isWatched: boolean) {
  const [isNarrow, setNarrow] = useState(false)
  // Zero while the labels are shown; otherwise the row width at which they fit again. Kept in a
  // ref because only the measuring reads it.
  const needed = useRef(0)
  // Callers may pass a new array on each render; the joined keys keep that from starting the
  // measuring over.
  const titles = tabs.map(({ key }) => key).join()
  // biome-ignore lint/correctness/useExhaustiveDependencies: other tabs need another width
  useLayoutEffect(() => {
    const element = row.current
    if (!isWatched || !element) return
    // Other tabs start with whole labels, since only those can be measured.
    setNarrow(false)
    needed.current = 0
    const measure = () => {
      const { clientWidth } = element
      if (!needed.current) {
        const width = wholeWidth(element)
        if (width <= clientWidth) return
        // Remembered because the hidden labels can't be measured later. Tabs that add up to 412
        // need 420 with the room for bold: a row of 400 narrows them, and they stay so until it is
        // 420 wide again. Both ways compare with the same number, so the row doesn't flicker
        // between them.
        needed.current = width
        setNarrow(true)
      } else if (clientWidth >= needed.current) {
        needed.current = 0
        setNarrow(false)
      }
    }
    return whenResized(element, measure)
  }, [row, titles, isWatched])
  return isNarrow
}

interface TabProps {
  tab: TabEntry
  isActive: boolean
  /** One tab of a list is in the page's tab order; the arrows lead to the others. */
  isReachable: boolean
  iconSize: number
  onChange: (key: string) => void
  className: string
  isIconOnly?: boolean
  children?: ReactNode
}

/**
 * A plain label is wrapped in the truncate span that wholeWidth looks for. With the icon alone,
 * the label stays for screen readers, and a plain one also serves as the tooltip if no title is
 * given.
 */
const Tab = ({
  tab,
  isActive,
  isReachable,
  iconSize,
  onChange,
  className,
  isIconOnly,
  children,
}: TabProps) => (
  <PlainButton
    role="tab"
    aria-selected={isActive}
    tabIndex={isReachable ? 0 : -1}
    title={tab.title ?? (typeof tab.label === 'string' ? tab.label : undefined)}
    onClick={() => onChange(tab.key)}
    className={cx('inline-flex items-center gap-1.5 px-3 text-xs transition-colors', className)}
  >
    {drawIcon(tab.icon, iconSize)}
    {isIconOnly ? (
      <span className="sr-only">{tab.label}</span>
    ) : typeof tab.label === 'string' ? (
      <span className="truncate">{tab.label}</span>
    ) : (
      tab.label
    )}
    {children}
  </PlainButton>
)

interface UnderlineTabsProps extends ChipTabsProps {
  /**
   * Lets the tabs run on to further lines instead of scrolling sideways.
   */
  wrap?: boolean
  /** Where the row is too narrow, all but the active tab show their icons alone. */
  shrink?: boolean
  trailing?: ReactNode
}

/**
 * The row may get narrower than its tabs (min-w-0), which is what useTooNarrow has to notice. Each
 * tab carries its own underline, scaled to nothing while inactive, so that a change can be
 * animated.
 */
export function UnderlineTabs(props: UnderlineTabsProps) {
  const { tabs = [], activeKey, onChange, wrap = false, shrink = false, trailing } = props
  const row = useRef<HTMLDivElement>(null)
  const isNarrow = useTooNarrow(row, tabs, shrink)
  return (
    <div className={cx('flex shrink-0 items-stretch border-b border-line', props.className)}>
      <div
        ref={row}
        role="tablist"
        aria-label={props.ariaLabel}
        onKeyDown={(event) => selectByArrow(event, tabs, activeKey, onChange)}
        className={cx('flex min-w-0 flex-1', wrap ? 'min-h-9 flex-wrap' : 'no-scrollbar h-9 overflow-x-auto')}
      >
        {tabs.map((tab) => (
          <Tab
            key={tab.key}
            tab={tab}
            isActive={tab.key === activeKey}
            isReachable={tab.key === activeKey || activeKey === undefined}
            iconSize={16}
            isIconOnly={isNarrow && tab.key !== activeKey && Boolean(tab.icon)}
            onChange={onChange}
            className={cx(
              'relative h-9 shrink-0 whitespace-nowrap',
              tab.key === activeKey ? 'font-bold text-text' : 'text-muted hover:text-text',
            )}
          >
            <span
              className={cx(
                'absolute inset-x-2 bottom-0 h-0.5 rounded-full bg-accent transition-transform duration-300',
                tab.key === activeKey ? 'scale-x-100' : 'scale-x-0',
              )}
            />
          </Tab>
        ))}
      </div>
      {trailing && <div className="grid w-9 shrink-0 place-items-center">{trailing}</div>}
    </div>
  )
}

interface ChipTabsProps {
  tabs?: readonly TabEntry[]
  activeKey?: string
  onChange: (key: string) => void
  ariaLabel?: string
  className?: string
}

export function ChipTabs({ tabs = [], activeKey, onChange, ariaLabel, className }: ChipTabsProps) {
  // A missing or unknown active key makes the first tab reachable; otherwise the Tab key would
  // find no way into the row.
  const hasActive = tabs.some(({ key }) => key === activeKey)
  return (
    <div
      role="tablist"
      aria-label={ariaLabel}
      onKeyDown={(event) => selectByArrow(event, tabs, activeKey, onChange)}
      className={cx('flex flex-wrap gap-1', className)}
    >
      {tabs.map((tab, index) => (
        <Tab
          key={tab.key}
          tab={tab}
          isActive={tab.key === activeKey}
          isReachable={tab.key === activeKey || (!hasActive && index === 0)}
          iconSize={14}
          onChange={onChange}
          className={cx(
            'h-7 rounded-full',
            tab.key === activeKey
              ? 'bg-accent/18 text-accent'
              : 'bg-text/6 text-muted hover:bg-text/10 hover:text-text',
          )}
        />
      ))}
    </div>
  )
}
