import { listen } from '@/ui/shell/kit'

/** The second press of a double click is for what the first one pressed, not for a button that stands there since. */
export function keepSecondPress(): void {
  let pressed: Element | null = null
  const click = (event: MouseEvent) => {
    const button = (event.target as Element).closest('button')
    if (event.detail === 2 && button && button !== pressed) event.stopPropagation()
    else pressed = button
  }
  listen(document, { click }, true)
}
