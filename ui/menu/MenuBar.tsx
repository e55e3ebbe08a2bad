import { type KeyboardEvent, type RefObject, useEffect, useRef, useState } from 'react'
import { APP_MENUS } from '@/common/menu'
import { matchesShortcut } from '@/ui/settings'
import { cx, isModalOpen, listen, MenuPopover, PlainButton, usePopoverPosition } from '@/ui/shell/kit'
import { barMenus, choose } from './bar'
import { type ScreenMenu, useMenusOfScreen, useOffered } from './offered'

/** The window takes these keys before the page. */
const WINDOW_KEYS: ReadonlySet<string> = new Set(['fullScreen', 'devTools'])

const ownItems = APP_MENUS.flatMap(({ items }) => items.filter((item) => item !== 'divider')).filter(
  ({ keys, id }) => keys && !WINDOW_KEYS.has(id),
)

/** Keys that no handler of the page took belong to the menu. */
function useMenuAccelerators() {
  useEffect(() => {
    const press = (event: globalThis.KeyboardEvent) => {
      if (event.defaultPrevented) return
      const item = ownItems.find(({ keys }) => matchesShortcut(event, keys))
      // Who wants to quit needs to answer no dialog first.
      if (!item || (item.id !== 'quit' && isModalOpen())) return
      event.preventDefault()
      choose(item.id)
    }
    return listen(window, { keydown: press })
  }, [])
}

interface TitleProps {
  menu: ScreenMenu
  isOpen: boolean
  isTabStop: boolean
  onOpen: (open: boolean) => void
  /** Answers whether that opened this menu. */
  onHover: () => boolean
}

function Title({ menu, isOpen, isTabStop, onOpen, onHover }: TitleProps) {
  const popover = usePopoverPosition(isOpen, () => change(false), { align: 'left', estimatedHeight: 320 })
  const opensByHover = useRef(false)
  const change = (opens: boolean) => {
    // Once it is gone, the menu would bring the focus back to its title.
    if (!opens) popover.returnFocus()
    onOpen(opens)
  }
  return (
    <>
      <PlainButton
        ref={popover.triggerRef}
        role="menuitem"
        aria-haspopup="menu"
        aria-expanded={isOpen}
        tabIndex={isTabStop ? 0 : -1}
        onClick={() => {
          // Whoever goes to the next title and clicks there wants to see its menu.
          change(opensByHover.current || !isOpen)
          opensByHover.current = false
        }}
        onPointerEnter={() => {
          opensByHover.current = onHover()
        }}
        className={cx(
          'h-6 rounded px-2 text-xs -outline-offset-1',
          isOpen ? 'bg-text/10 text-text' : 'text-muted hover:bg-text/8 hover:text-text',
        )}
      >
        {menu.label}
      </PlainButton>
      <MenuPopover
        popover={popover}
        open={isOpen}
        onClose={() => change(false)}
        entries={isOpen ? menu.entries() : []}
        width={300}
        label={menu.label}
      />
    </>
  )
}

/** A menu opened by mouse hands the focus back, or the keys would go on walking along the bar. */
function handBack(last: RefObject<Element | null>) {
  const before = last.current
  last.current = null
  const focused = document.activeElement
  if (!before || !(focused instanceof HTMLElement) || !focused.closest('[role=menubar]')) return
  focused.blur()
  if (before instanceof HTMLElement) before.focus({ preventScroll: true })
}

/** The application's menu, drawn by the page since its window has none. */
export function MenuBar() {
  const [open, setOpen] = useState<string | null>(null)
  const menus = barMenus(useOffered(), useMenusOfScreen())
  useMenuAccelerators()
  const before = useRef<Element | null>(null)

  const walk = (event: KeyboardEvent<HTMLElement>) => {
    const step = { ArrowRight: 1, ArrowLeft: -1 }[event.key]
    const titles = [...event.currentTarget.querySelectorAll<HTMLElement>('[role=menuitem]')]
    // In an open menu the focus lies outside of the bar.
    const at =
      open === null
        ? titles.indexOf(document.activeElement as HTMLElement)
        : menus.findIndex(({ label }) => label === open)
    if (!step || at < 0) return
    event.preventDefault()
    const next = (at + step + titles.length) % titles.length
    titles[next]?.focus()
    if (open !== null) setOpen(menus[next]!.label)
  }

  return (
    <nav
      // biome-ignore lint/a11y/noNoninteractiveElementToInteractiveRole: it is the application's menu bar
      role="menubar"
      aria-label="Anwendungsmenü"
      data-owns-keys="ArrowLeft ArrowRight ArrowDown Enter Space"
      onKeyDown={walk}
      onPointerDown={() => {
        if (open === null) before.current = document.activeElement
      }}
      className="flex h-7 shrink-0 items-center border-line border-b bg-surface-1 px-1"
    >
      {menus.map((menu, index) => (
        <Title
          key={menu.label}
          menu={menu}
          isOpen={open === menu.label}
          isTabStop={index === 0}
          onOpen={(isOpen) => {
            // Before what is chosen opens a dialog, which gives it back to where it is now.
            if (!isOpen) handBack(before)
            setOpen(isOpen ? menu.label : null)
          }}
          onHover={() => {
            if (open === null || open === menu.label) return false
            setOpen(menu.label)
            return true
          }}
        />
      ))}
    </nav>
  )
}
