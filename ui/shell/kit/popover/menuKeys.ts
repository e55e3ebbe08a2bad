/*
 * Moves the focus through an open menu by keyboard. Each keydown on the window looks for the menu
 * nearest around the focused element, or takes the outer one, and nextItem picks the entry to
 * focus there. The typed letters live in the effect, so they are forgotten when the menu closes or
 * a dependency changes. Keys that lead to no entry mostly pass on untouched.
 */
import { type RefObject, useEffect } from 'react'
import { listen } from '../events'

const LETTERS_BELONG_TOGETHER_MS = 1000

const labelOf = (item: HTMLElement) => (item.dataset.label ?? item.textContent ?? '').trim().toLowerCase()

/** The entry that begins so; one letter again and again goes through all that begin with it. */
export function typedIndex(labels: readonly string[], current: number, typed: string): number {
  const begins = [...typed].every((letter) => letter === typed[0]) ? typed[0]! : typed
  // A longer beginning is tried on the current entry first, so it stays while it still fits; a
  // single letter starts one further. With copy, cut and paste and the focus on copy, "cc" becomes
  // "c" and finds cut.
  const from = begins.length > 1 ? Math.max(current, 0) : current + 1
  const ordered = [...labels.keys()].map((index) => (from + index) % labels.length)
  return ordered.find((index) => labels[index]!.startsWith(begins)) ?? -1
}

/**
 * With no current entry (-1), down gives the first and up the last; an empty list gives undefined.
 */
function nextItem(items: HTMLElement[], current: number, key: string, typed: string) {
  if (key === 'ArrowDown') return items[(current + 1) % items.length]
  if (key === 'ArrowUp') return items[current <= 0 ? items.length - 1 : current - 1]
  if (key === 'Home') return items[0]
  if (key === 'End') return items.at(-1)
  return typed ? items[typedIndex(items.map(labelOf), current, typed)] : undefined
}

/** Arrow keys, Home, End and the beginning of a name, wherever the focus is while the menu is open. */
export function useMenuKeys(root: RefObject<HTMLElement | null>, open: boolean, close: () => void): void {
  useEffect(() => {
    if (!open) return
    let typed = ''
    let typedAt = 0
    let typedIn: Element | null = null
    const onKey = (event: KeyboardEvent) => {
      const outer = root.current?.querySelector('[role="menu"]') ?? root.current
      if (!outer || event.isComposing || event.ctrlKey || event.metaKey || event.altKey) return
      const active = document.activeElement as HTMLElement | null
      const inside = active && outer.contains(active) ? active : null
      const menu = inside?.closest('[role="menu"]') ?? outer
      // The default is not prevented, so the browser still moves the focus on.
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
        // Expects the submenu's wrapper to be a sibling of the entry that opens it.
        menu.parentElement?.parentElement?.querySelector<HTMLElement>(':scope > [aria-haspopup]')?.focus()
        return
      }
      // The query also reaches into nested menus, whose entries are left out here.
      const items = [...menu.querySelectorAll<HTMLElement>('[role^="menuitem"]:not(:disabled)')].filter(
        (item) => item.closest('[role="menu"]') === menu,
      )
      const isCurrent = (item: HTMLElement) =>
        inside ? item === inside : item.matches('[role="menuitemradio"][aria-checked="true"]')
      if (menu !== typedIn || event.timeStamp - typedAt > LETTERS_BELONG_TOGETHER_MS) typed = ''
      // A space belongs to a name only once one is begun; otherwise it stays free to press the
      // focused entry.
      const isLetter = event.key.length === 1 && (event.key !== ' ' || typed !== '')
      if (isLetter) {
        typed += event.key.toLowerCase()
        typedAt = event.timeStamp
        typedIn = menu
      }
      const next = nextItem(items, items.findIndex(isCurrent), event.key, isLetter ? typed : '')
      if (next) {
        done()
        next.focus()
      } else if (!inside && (event.key === 'Enter' || event.key === ' ')) {
        // The key would otherwise press whatever has the focus outside the menu.
        done()
      }
    }
    return listen(window, { keydown: onKey }, true)
  }, [root, open, close])
}
