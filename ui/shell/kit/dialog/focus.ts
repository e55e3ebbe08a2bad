import { type RefObject, useLayoutEffect, useState } from 'react'

const FOCUSABLE =
  'a[href],button:not(:disabled),input:not(:disabled):not([type=hidden]),select:not(:disabled),textarea:not(:disabled),video[controls],audio[controls],[contenteditable=true],[tabindex]:not([tabindex="-1"])'

const focusablesIn = (element: HTMLElement) =>
  [...element.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
    (entry) => entry.tabIndex >= 0 && entry.checkVisibility({ visibilityProperty: true }),
  )

export function keepTabInside(element: HTMLElement | null, event: KeyboardEvent): void {
  if (!element) return
  const entries = focusablesIn(element)
  const active = document.activeElement
  const edge = event.shiftKey ? entries[0] : entries.at(-1)
  if (entries.length > 0 && active !== edge && active !== element && element.contains(active)) return
  event.preventDefault()
  const next = event.shiftKey ? entries.at(-1) : entries[0]
  ;(next ?? element).focus()
}

/** Gives the focus back to what had it, if that is still there. */
export function focusAgain(element: Element | null): void {
  if (element instanceof HTMLElement && element.isConnected) element.focus({ preventScroll: true })
}

/** A control that is disabled while something runs has the focus again afterwards. */
function keepPlace(card: HTMLElement): () => void {
  let last: EventTarget | null = document.activeElement
  const remember = ({ target }: FocusEvent) => {
    last = target
  }
  const changes = new MutationObserver(() => {
    const isLost = document.activeElement === document.body
    if (isLost && last instanceof HTMLElement && last.matches(':enabled')) last.focus({ preventScroll: true })
  })
  card.addEventListener('focusin', remember)
  changes.observe(card, { subtree: true, attributeFilter: ['disabled'] })
  return () => {
    changes.disconnect()
    card.removeEventListener('focusin', remember)
  }
}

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
    const leave = card && keepPlace(card)
    return () => {
      leave?.()
      focusAgain(before)
    }
  }, [element, before, takesNoKey])
}
