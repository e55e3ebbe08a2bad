import { type RefCallback, useCallback } from 'react'
import { endingAll } from '@/common/store'
import { consume, listen } from './events'

/** Fields, sliders and choices need the arrows themselves: they stay stops of their own. */
const CONTROLS =
  'button:not([role=tab], [role=radio], [role=slider]), input:is([type=color], [type=checkbox])'
const STEPS: Record<string, number> = { ArrowRight: 1, ArrowLeft: -1 }

/** Whoever came by the Tab key walks with the arrows; after a click they go on stepping through the film. */
const page = globalThis.document?.documentElement
if (page) {
  page.addEventListener('keydown', ({ key }) => key === 'Tab' && page.setAttribute('data-by-keys', ''), true)
  page.addEventListener('pointerdown', () => page.removeAttribute('data-by-keys'), true)
}

/** A bar is one stop for the Tab key; the arrows lead from one of its controls to the next. */
export function oneStop(bar: HTMLElement): () => void {
  let current: HTMLElement | undefined
  const controls = () =>
    [...bar.querySelectorAll<HTMLElement>(CONTROLS)].filter(
      (element) => !element.matches(':disabled') && element.checkVisibility({ visibilityProperty: true }),
    )
  const arrange = () => {
    const all = controls()
    if (!current || !all.includes(current)) current = all[0]
    for (const element of all) {
      const index = element === current ? 0 : -1
      if (element.tabIndex !== index) element.tabIndex = index
    }
  }
  const enter = ({ target }: FocusEvent) => {
    if (!(target instanceof HTMLElement) || !target.matches(CONTROLS)) return
    current = target
    arrange()
  }
  const press = (event: KeyboardEvent) => {
    const step = page?.hasAttribute('data-by-keys') && STEPS[event.key]
    const { target } = event
    if (!step || event.ctrlKey || event.altKey || event.shiftKey || event.metaKey) return
    if (!(target instanceof HTMLElement)) return
    const all = controls()
    const at = all.indexOf(target)
    if (at < 0) return
    consume(event)
    all[(at + step + all.length) % all.length]?.focus()
  }
  const changes = new MutationObserver(arrange)
  changes.observe(bar, { childList: true, subtree: true, attributeFilter: ['disabled'] })
  arrange()
  return endingAll(listen(bar, { focusin: enter, keydown: press }), () => changes.disconnect())
}

export const useOneStop = (): RefCallback<HTMLElement> =>
  useCallback((bar: HTMLElement | null) => (bar ? oneStop(bar) : undefined), [])
