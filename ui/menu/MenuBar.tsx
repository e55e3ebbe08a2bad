import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { APP_MENUS, type AppMenu, type MenuNeed } from '@/common/menu'
import { matchesShortcut } from '@/ui/settings'
import { cx, isModalOpen, type MenuEntry, MenuPopover, usePopoverPosition } from '@/ui/shell/kit'
import { useOffered } from './needs'

const choose = (id: string) => void globalThis.desktopApi?.menu.choose(id)

/** Without a screen that has them, these would open nothing at all. */
const LEFT_OUT: ReadonlySet<MenuNeed> = new Set(['export', 'shortcuts'])

const WINDOW_KEYS: ReadonlySet<string> = new Set(['fullScreen', 'devTools'])

const allItems = APP_MENUS.flatMap(({ items }) => items.filter((item) => item !== 'divider'))

const germanKeys = (keys: string | undefined) =>
  keys?.replace('Ctrl', 'Strg').replace('Shift', '⇧').replace('Delete', 'Entf').replace('++', '+Plus')

function entriesOf({ items }: AppMenu, offered: ReadonlySet<MenuNeed>): MenuEntry[] {
  const shown = items.filter(
    (item) => item === 'divider' || !item.needs || offered.has(item.needs) || !LEFT_OUT.has(item.needs),
  )
  return shown
    .filter((item, index) => item !== 'divider' || (index > 0 && shown[index - 1] !== 'divider'))
    .map((item) =>
      item === 'divider'
        ? item
        : {
            label: item.label,
            hint: germanKeys(item.keys),
            disabled: item.needs !== undefined && !offered.has(item.needs),
            onSelect: () => choose(item.id),
          },
    )
}

/** Keys that no handler of the page took belong to the menu. */
function useMenuAccelerators(offered: ReadonlySet<MenuNeed>) {
  useEffect(() => {
    const press = (event: globalThis.KeyboardEvent) => {
      if (event.defaultPrevented || isModalOpen()) return
      const item = allItems.find(
        ({ keys, needs, id }) =>
          // The editor runs its own keys, the window those for full screen and the browser's tools.
          keys && !needs && !WINDOW_KEYS.has(id) && matchesShortcut(event, keys),
      )
      const isImport = offered.has('editor') && matchesShortcut(event, 'Ctrl+I')
      const id = item?.id ?? (isImport ? 'importMedia' : null)
      if (!id) return
      event.preventDefault()
      choose(id)
    }
    addEventListener('keydown', press)
    return () => removeEventListener('keydown', press)
  }, [offered])
}

interface TitleProps {
  menu: AppMenu
  isOpen: boolean
  isTabStop: boolean
  onOpen: (open: boolean) => void
  onHover: () => void
}

function Title({ menu, isOpen, isTabStop, onOpen, onHover }: TitleProps) {
  const offered = useOffered()
  const popover = usePopoverPosition(isOpen, () => onOpen(false), { align: 'left', estimatedHeight: 320 })
  return (
    <>
      <button
        ref={popover.triggerRef}
        type="button"
        role="menuitem"
        aria-haspopup="menu"
        aria-expanded={isOpen}
        tabIndex={isTabStop ? 0 : -1}
        onClick={() => onOpen(!isOpen)}
        onPointerEnter={onHover}
        className={cx(
          'h-6 rounded px-2 text-xs -outline-offset-1',
          isOpen ? 'bg-text/10 text-text' : 'text-muted hover:bg-text/8 hover:text-text',
        )}
      >
        {menu.label}
      </button>
      <MenuPopover
        popover={popover}
        open={isOpen}
        onClose={() => onOpen(false)}
        entries={isOpen ? entriesOf(menu, offered) : []}
        width={260}
        label={menu.label}
      />
    </>
  )
}

/** The application's menu, drawn by the page since its window has none. */
export function MenuBar() {
  const [open, setOpen] = useState<number | null>(null)
  const bar = useRef<HTMLElement>(null)
  useMenuAccelerators(useOffered())

  const walk = (event: KeyboardEvent) => {
    const step = { ArrowRight: 1, ArrowLeft: -1 }[event.key]
    const titles = [...(bar.current?.querySelectorAll<HTMLElement>('[role=menuitem]') ?? [])]
    const at = titles.indexOf(document.activeElement as HTMLElement)
    if (!step || at < 0) return
    event.preventDefault()
    const next = (at + step + titles.length) % titles.length
    titles[next]?.focus()
    if (open !== null) setOpen(next)
  }

  return (
    <nav
      ref={bar}
      // biome-ignore lint/a11y/noNoninteractiveElementToInteractiveRole: it is the application's menu bar
      role="menubar"
      aria-label="Anwendungsmenü"
      data-owns-keys="ArrowLeft ArrowRight ArrowDown Enter Space"
      onKeyDown={walk}
      className="flex h-7 shrink-0 items-center border-line border-b bg-surface-1 px-1"
    >
      {APP_MENUS.map((menu, index) => (
        <Title
          key={menu.label}
          menu={menu}
          isOpen={open === index}
          isTabStop={index === 0}
          onOpen={(isOpen) => setOpen(isOpen ? index : null)}
          onHover={() => open !== null && setOpen(index)}
        />
      ))}
    </nav>
  )
}
