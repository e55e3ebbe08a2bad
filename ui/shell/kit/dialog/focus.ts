import { type RefObject, useLayoutEffect, useState } from 'react'
import { listen } from '../events'

const FOCUSABLE =
  'a[href],button:not(:disabled),input:not(:disabled):not([type=hidden]),select:not(:disabled),textarea:not(:disabled),video[controls],audio[controls],[contenteditable=true],[tabindex]:not([tabindex="-1"])'

const focusablesIn = (element: HTMLElement) =>
  [...element.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
    (entry) => entry.tabIndex >= 0 && entry.checkVisibility({ visibilityProperty: true }),
  )

/** Where the Tab key goes on when what had the focus is gone. */
let beside: HTMLElement | undefined

export function keepTabInside(element: HTMLElement | null, event: KeyboardEvent): void {
  if (!element) return
  const entries = focusablesIn(element)
  const active = document.activeElement
  const edge = event.shiftKey ? entries[0] : entries.at(-1)
  if (entries.length > 0 && active !== edge && active !== element && element.contains(active)) return
  event.preventDefault()
  const next = event.shiftKey ? entries.at(-1) : (entries.find((entry) => entry === beside) ?? entries[0])
  ;(next ?? element).focus()
}

/** Gives the focus back to what had it, if that is still there. */
export function focusAgain(element: Element | null): void {
  if (element instanceof HTMLElement && element.isConnected) element.focus({ preventScroll: true })
}

/** The control behind a place in a part of the page, or else before it, or else around that part. */
function controlBeside(part: Node | null, before: Node | null): HTMLElement | undefined {
  if (!(part instanceof HTMLElement) || part === document.body) return
  const entries = focusablesIn(part)
  const isBehind = (entry: Node) =>
    !before || before.compareDocumentPosition(entry) === Node.DOCUMENT_POSITION_FOLLOWING
  return entries.find(isBehind) ?? entries.at(-1) ?? controlBeside(part.parentNode, part)
}

/** Whoever goes by keys goes on beside what had the focus and is gone; what a dialog disables for a while has it again. */
function keepPlace(page: HTMLElement): void {
  let last: Element | null = null
  const enter = ({ target }: FocusEvent) => {
    // What opened a file dialog may be disabled until that is answered.
    if (target instanceof Element && !target.closest('[data-host-dialog]')) last = target
    beside = undefined
  }
  const leave = () =>
    queueMicrotask(() => {
      if (document.activeElement === document.body && last?.matches('html :not(:disabled)')) last = null
    })
  const changes = new MutationObserver((records) => {
    if (!last || document.activeElement !== document.body) return
    // Elsewhere it may be long until it is enabled again, and Space is meant for the film by then.
    if (last.isConnected) return last.matches('[role=dialog] :enabled') && focusAgain(last)
    const gap = records.find(({ removedNodes }) => [...removedNodes].some((node) => node.contains(last)))
    beside = gap && controlBeside(gap.target, gap.previousSibling)
    // The Enter that ends a field would press what is beside it.
    if (beside && page.hasAttribute('data-by-keys') && !last.matches('input, textarea')) focusAgain(beside)
    else last = null
  })
  listen(page, { focusin: enter, focusout: leave }, true)
  changes.observe(page, { subtree: true, childList: true, attributeFilter: ['disabled'] })
}
if (globalThis.document) keepPlace(document.documentElement)

export function useDialogFocus(element: RefObject<HTMLElement | null>, takesNoKey = false): void {
  const [before] = useState(() => document.activeElement)
  useLayoutEffect(() => {
    const card = element.current
    if (card && !card.contains(document.activeElement)) {
      const entries = focusablesIn(card)
      const wanted =
        // Space is for what plays by itself.
        entries.find((entry) => entry.matches('[data-autofocus],[autoplay]')) ??
        entries.find((entry) => !entry.closest('[data-dialog-header]'))
      // Of work that runs already a stray Space or Enter would press its only button, which ends it.
      ;((takesNoKey ? null : wanted) ?? card).focus({ preventScroll: true })
    }
    // What is typed now takes the place of what stands there.
    const field = document.activeElement
    if (card?.contains(field) && field instanceof HTMLInputElement && field.value) field.select()
    return () => focusAgain(before)
  }, [element, before, takesNoKey])
}
