import { type RefObject, useEffect } from 'react'
import { listen } from '../events'

const startsWith = (item: HTMLElement, letter: string) =>
  (item.dataset.label ?? item.textContent ?? '').trim().toLowerCase().startsWith(letter)

function nextItem(items: HTMLElement[], current: number, key: string): HTMLElement | undefined {
  if (key === 'ArrowDown') return items[(current + 1) % items.length]
  if (key === 'ArrowUp') return items[current <= 0 ? items.length - 1 : current - 1]
  if (key === 'Home') return items[0]
  if (key === 'End') return items.at(-1)
  if (key.length !== 1 || key === ' ') return undefined
  const letter = key.toLowerCase()
  return [...items.slice(current + 1), ...items.slice(0, current + 1)].find((item) =>
    startsWith(item, letter),
  )
}

/** Arrow keys, Home, End and first letters, wherever the focus is while the menu is open. */
export function useMenuKeys(root: RefObject<HTMLElement | null>, open: boolean, close: () => void): void {
  useEffect(() => {
    if (!open) return
    const onKey = (event: KeyboardEvent) => {
      const outer = root.current?.querySelector('[role="menu"]') ?? root.current
      if (!outer || event.isComposing || event.ctrlKey || event.metaKey || event.altKey) return
      const active = document.activeElement as HTMLElement | null
      const inside = active && outer.contains(active) ? active : null
      const menu = inside?.closest('[role="menu"]') ?? outer
      if (event.key === 'Tab') {
        close()
        return
      }
      const done = () => {
        event.preventDefault()
        event.stopImmediatePropagation()
      }
      if (inside && event.key === 'ArrowRight' && inside.getAttribute('aria-haspopup')) {
        done()
        inside.click()
        return
      }
      if (event.key === 'ArrowLeft' && menu !== outer) {
        done()
        menu.parentElement?.parentElement?.querySelector<HTMLElement>(':scope > [aria-haspopup]')?.focus()
        return
      }
      const items = [...menu.querySelectorAll<HTMLElement>('[role^="menuitem"]:not(:disabled)')].filter(
        (item) => item.closest('[role="menu"]') === menu,
      )
      const isCurrent = (item: HTMLElement) =>
        inside ? item === inside : item.matches('[role="menuitemradio"][aria-checked="true"]')
      const next = nextItem(items, items.findIndex(isCurrent), event.key)
      if (next) {
        done()
        next.focus()
      } else if (!inside && (event.key === 'Enter' || event.key === ' ')) {
        done()
      }
    }
    return listen(window, { keydown: onKey }, true)
  }, [root, open, close])
}
