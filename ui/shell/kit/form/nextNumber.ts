const STOPS = 'a[href], button, input, select, textarea, [tabindex]'

/** The number that the Tab key leads to from a field: also where bars that are one stop leave it out. */
export function nextNumber(field: HTMLElement, step: 1 | -1): HTMLElement | null {
  const all = [...document.querySelectorAll<HTMLElement>(STOPS)]
  for (let at = all.indexOf(field) + step; all[at]; at += step) {
    const element = all[at]!
    if (element.matches(':disabled') || !element.checkVisibility({ visibilityProperty: true })) continue
    if (element.matches('[data-number]')) return element
    if (element.tabIndex >= 0) return null
  }
  return null
}
