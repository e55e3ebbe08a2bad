/*
 * Draws menus from plain lists of entries: behind a button, at the pointer, or on a trigger of the
 * caller's. The callers settle position and open state, `MenuPopover` adds the keys and the return
 * of focus, and `MenuList` draws the rows. A row with `items` draws a further list beside itself,
 * so menus nest to any depth. One `onDone` is handed down through all levels, so a choice in a
 * submenu closes the whole menu.
 */
import { type MouseEvent, type ReactNode, useCallback, useLayoutEffect, useRef, useState } from 'react'
import { IconButton, type IconButtonProps, MenuRow, PlainButton } from '../buttons'
import { cx, FLOATING_CLASS } from '../classes'
import { Icon } from '../icons/Icon'
import { useMenuKeys } from './menuKeys'
import { PopoverSurface } from './Popover'
import { type Popover, usePopoverPosition } from './usePopoverPosition'

export interface MenuItem {
  label: string
  icon?: string
  /** In place of an icon. */
  leading?: ReactNode
  /** Short text at the right end, as a shortcut. */
  hint?: string
  title?: string
  active?: boolean
  /** Makes the item one that is ticked or not. */
  checked?: boolean
  danger?: boolean
  disabled?: boolean
  /**
   * Not called for an entry with `items`: its click opens the submenu.
   */
  onSelect?: () => void
  items?: MenuEntry[]
}

/**
 * `more` is spread last and wins over the three arguments.
 */
export const menuItem = (
  label: string,
  icon: string,
  onSelect: () => void,
  more?: Partial<MenuItem>,
): MenuItem => ({
  label,
  icon,
  onSelect,
  ...more,
})
/**
 * An unticked entry carries `checked: false`, not undefined, and so keeps its checkbox role.
 */
export const tickItem = (label: string, checked: boolean, onSelect: () => void): MenuItem => ({
  label,
  checked,
  onSelect,
})

/**
 * The empty values let a caller write `condition && entry` in place; the list drops them.
 */
export type MenuEntry = MenuItem | { heading: string } | 'divider' | false | null | undefined

export const MenuDivider = () => <hr className="mx-1 my-1 h-px border-0 bg-text/10" />

export const MenuHeading = ({ children }: { children: ReactNode }) => (
  <div className="px-3 pt-2 pb-1 text-[11px] font-semibold text-muted">{children}</div>
)

interface MenuListProps {
  entries: MenuEntry[]
  onDone: () => void
  label?: string
}

/**
 * In pixels, the height of an `h-8` row at the usual root size of 16 px.
 */
const ROW_HEIGHT = 32

function MenuList({ entries, onDone, label }: MenuListProps) {
  const [openItem, setOpenItem] = useState<MenuItem | null>(null)
  // Everything below counts and draws just the entries that are left. In a window 600 px high, 18
  // of them fit the 576 px allowed; 19 would need 608, so all rows shrink to 26 px.
  const items = entries.filter((entry) => Boolean(entry)) as Exclude<MenuEntry, false | null | undefined>[]
  // A long menu moves together before its end leaves a low window.
  const isTight = items.length * ROW_HEIGHT > window.innerHeight - 24
  // Ticked rows and icons would not line up with rows that have neither.
  const hasLead = items.some(
    (entry) =>
      typeof entry === 'object' && 'label' in entry && (entry.icon || entry.leading || entry.checked),
  )
  return (
    <div role="menu" aria-label={label}>
      {items.map((entry, index) => {
        // The divider has to go first: `in` throws on a string.
        if (entry === 'divider') return <MenuDivider key={index} />
        if ('heading' in entry) return <MenuHeading key={index}>{entry.heading}</MenuHeading>
        // Callers may build their entries anew on each render, so an open submenu is found again
        // by its label. Entries with submenus in one list therefore need different labels.
        // Entering a row without `items` sets null and closes the submenu of its neighbour.
        return (
          <Item
            key={index}
            item={entry}
            hasLead={hasLead}
            isTight={isTight}
            isOpen={openItem === entry || (openItem !== null && openItem.label === entry.label)}
            onOpen={() => setOpenItem(entry.items ? entry : null)}
            onDone={onDone}
          />
        )
      })}
    </div>
  )
}

interface ItemProps {
  item: MenuItem
  hasLead: boolean
  isTight: boolean
  isOpen: boolean
  onOpen: () => void
  onDone: () => void
}

function Item({ item, hasLead, isTight, isOpen, onOpen, onDone }: ItemProps) {
  // Already filled when the submenu needs it, because opening takes a pointer or a click on the
  // drawn row.
  const row = useRef<HTMLButtonElement>(null)
  const { items, checked } = item
  // An icon of its own keeps the leading place; the tick then moves to the right end.
  const leadIcon = item.icon ?? (checked ? 'check' : undefined)
  return (
    <div>
      <MenuRow
        ref={row}
        role={checked === undefined ? 'menuitem' : 'menuitemcheckbox'}
        aria-checked={checked}
        aria-haspopup={items ? 'menu' : undefined}
        aria-expanded={items ? isOpen : undefined}
        data-label={item.label}
        title={item.title}
        active={item.active}
        danger={item.danger}
        disabled={item.disabled}
        className={cx('gap-2.5! px-2.5!', isTight ? 'h-6.5!' : 'h-8!')}
        onPointerEnter={onOpen}
        onClick={() => {
          if (items) {
            onOpen()
            return
          }
          // Closing comes first: it returns the focus to the trigger, and an action that moves the
          // focus elsewhere must come after that.
          onDone()
          item.onSelect?.()
        }}
      >
        {hasLead &&
          (item.leading ??
            (leadIcon ? <Icon name={leadIcon} size={16} /> : <span className="size-4 shrink-0" />))}
        <span className="min-w-0 flex-1 truncate">{item.label}</span>
        {item.icon && checked && <Icon name="check" size={14} />}
        {item.hint && <span className="ml-4 shrink-0 text-[11px] text-muted">{item.hint}</span>}
        {items && <Icon name="chevron_right" size={16} className="text-muted" />}
      </MenuRow>
      {items && isOpen && <Submenu parent={row.current} entries={items} label={item.label} onDone={onDone} />}
    </div>
  )
}

function Submenu({
  parent,
  entries,
  label,
  onDone,
}: MenuListProps & { parent: HTMLElement | null; label: string }) {
  const surface = useRef<HTMLDivElement>(null)
  // Runs before the browser paints, so the submenu is never seen at an unset place.
  useLayoutEffect(() => {
    const element = surface.current
    if (!element || !parent) return
    const row = parent.getBoundingClientRect()
    const { offsetWidth, offsetHeight } = element
    // In a window 1000 wide, a row ending at 700 has room for 200 px and the submenu starts at
    // 702. A row from 700 to 900 has not, so it goes to the left, at 498.
    const fitsRight = row.right + offsetWidth <= window.innerWidth - 8
    element.style.left = `${fitsRight ? row.right + 2 : Math.max(8, row.left - offsetWidth - 2)}px`
    // The outer `max` wins, so a submenu too tall for the window keeps its top visible.
    element.style.top = `${Math.max(8, Math.min(row.top - 5, window.innerHeight - 8 - offsetHeight))}px`
    // Follows the focus when the row has it; opened by mere hovering, the submenu leaves the focus
    // where it is.
    if (document.activeElement === parent) element.querySelector<HTMLElement>('[role^="menuitem"]')?.focus()
  }, [parent])
  return (
    <div
      ref={surface}
      className={cx(FLOATING_CLASS, 'fixed z-10 max-h-[calc(100vh-16px)] min-w-44 overflow-y-auto p-1')}
    >
      <MenuList entries={entries} label={label} onDone={onDone} />
    </div>
  )
}

interface MenuPopoverProps extends Omit<MenuListProps, 'onDone'> {
  popover: Popover<HTMLElement>
  open: boolean
  onClose: () => void
  /** The least width: a long entry with its keys makes the menu wider. */
  width?: number
}

/** The floating menu of a trigger that the caller draws; place it with `usePopoverPosition`. */
export function MenuPopover({ popover, open, onClose, entries, width, label }: MenuPopoverProps) {
  // Renewed on each render, so `done` can stay the same function for the key handling and still
  // call the newest `onClose`.
  const close = useRef(onClose)
  close.current = () => {
    popover.returnFocus()
    onClose()
  }
  const done = useCallback(() => close.current(), [])
  useMenuKeys(popover.popoverRef, open, done)
  return (
    <PopoverSurface
      popover={popover}
      width="max-content"
      style={{ minWidth: width ?? 176, maxWidth: 'min(440px, calc(100vw - 16px))' }}
      className="overflow-y-auto p-1"
    >
      <MenuList entries={entries} label={label} onDone={done} />
    </PopoverSurface>
  )
}

/**
 * An estimate from before the menu is drawn: dividers and dropped entries count as full rows, so
 * three entries give 106.
 */
const heightOf = (entries: MenuEntry[]) => entries.length * ROW_HEIGHT + 10

interface ContextMenuProps {
  at: { x: number; y: number }
  entries: MenuEntry[]
  onClose: () => void
  label?: string
  width?: number
}

export function ContextMenu({ at, entries, onClose, label, width }: ContextMenuProps) {
  // The edges are swapped on purpose: with the pointer at 300, `top` is 304 and `bottom` 296, so a
  // gap of 4 px on either side ends exactly at the pointer.
  const popover = usePopoverPosition<HTMLElement>(true, onClose, {
    align: 'left',
    estimatedHeight: heightOf(entries),
    anchor: { left: at.x, right: at.x, top: at.y + 4, bottom: at.y - 4 },
  })
  return (
    <MenuPopover open popover={popover} entries={entries} onClose={onClose} label={label} width={width} />
  )
}

/** A menu where the pointer is; it is about whatever `open` is told. */
export function useContextMenu<About = void>(
  entriesOf: (about: About) => MenuEntry[],
  look?: Pick<ContextMenuProps, 'label' | 'width'>,
) {
  // Keeps what was clicked, not its entries: those are asked for again on each render while the
  // menu is shown.
  const [shown, setShown] = useState<{ at: ContextMenuProps['at']; about: About } | null>(null)
  return {
    open(event: MouseEvent, about: About) {
      // Keeps the browser's own context menu away.
      event.preventDefault()
      setShown({ at: { x: event.clientX, y: event.clientY }, about })
    },
    menu: shown && (
      <ContextMenu at={shown.at} {...look} entries={entriesOf(shown.about)} onClose={() => setShown(null)} />
    ),
  }
}

interface MenuButtonProps extends Omit<IconButtonProps, 'onClick' | 'onSelect'> {
  entries: MenuEntry[] | (() => MenuEntry[])
  align?: 'left' | 'right'
  menuWidth?: number
  onOpenChange?: (open: boolean) => void
}

/** An icon that opens a menu, or whatever it is given to show. */
export function MenuButton(props: MenuButtonProps) {
  const { entries, align = 'right', menuWidth, onOpenChange, active, children, ...button } = props
  const [open, setOpen] = useState(false)
  const change = (next: boolean) => {
    setOpen(next)
    onOpenChange?.(next)
  }
  // A function is called just while the menu is open, so costly entries cost nothing before.
  const list = open ? (typeof entries === 'function' ? entries() : entries) : []
  const popover = usePopoverPosition(open, () => change(false), { align, estimatedHeight: heightOf(list) })
  // Spread last onto either button, so its ref and click handler win over the caller's props.
  const trigger = {
    ref: popover.triggerRef,
    'aria-haspopup': 'menu',
    'aria-expanded': open,
    onClick(event: MouseEvent) {
      // A trigger inside a clickable row must not set off the row as well.
      event.stopPropagation()
      change(!open)
    },
  } as const
  // With `children`, just the title, label and class reach the button; the other button props
  // apply to the icon alone.
  return (
    <>
      {children ? (
        <PlainButton
          title={button.title}
          aria-label={button['aria-label']}
          className={button.className}
          {...trigger}
        >
          {children}
        </PlainButton>
      ) : (
        <IconButton icon="more_vert" {...button} active={active ?? open} {...trigger} />
      )}
      <MenuPopover
        popover={popover}
        open={open}
        entries={list}
        onClose={() => change(false)}
        width={menuWidth}
        label={button.title}
      />
    </>
  )
}
