const BLINKS_FOR_MS = 10_000
const ACTIVITY = ['keydown', 'pointerdown', 'focusin'] as const
const STYLE = 'caret-animation'

/**
 * A blinking caret has the window drawn twice a second, also at night. As elsewhere on a desktop it stands still once
 * nobody has typed for a while.
 */
export function letCaretRest(): void {
  let timer: ReturnType<typeof setTimeout> | undefined
  let resting: HTMLElement | null = null
  const rest = () => {
    const field = document.activeElement
    if (!(field instanceof HTMLElement)) return
    resting = field
    field.style.setProperty(STYLE, 'manual')
  }
  const wake = () => {
    resting?.style.removeProperty(STYLE)
    resting = null
    clearTimeout(timer)
    timer = setTimeout(rest, BLINKS_FOR_MS)
  }
  for (const name of ACTIVITY) addEventListener(name, wake, true)
  wake()
}
