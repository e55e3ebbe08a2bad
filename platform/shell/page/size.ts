import { askShell } from './env'

const SETTLED = 300

/** Grows the window back when it was made smaller than its pages can be used in. */
export function keepLeastSize({ minWidth, minHeight }: { minWidth: number; minHeight: number }) {
  let timer: ReturnType<typeof setTimeout> | undefined
  addEventListener('resize', () => {
    clearTimeout(timer)
    timer = setTimeout(() => {
      const width = Math.max(outerWidth, Math.min(minWidth, screen.availWidth))
      const height = Math.max(outerHeight, Math.min(minHeight, screen.availHeight))
      if (width > outerWidth || height > outerHeight)
        void askShell('resize', { width, height }).catch(() => {})
    }, SETTLED)
  })
}
