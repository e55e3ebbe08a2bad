import { askShell } from './env'

const SETTLED = 300
/** On a small screen the frame and a bar of the system take their part of it. */
const FRAME = 48

/** Grows the window back when it was made smaller than its pages can be used in. */
export function keepLeastSize({ minWidth, minHeight }: { minWidth: number; minHeight: number }) {
  let timer: ReturnType<typeof setTimeout> | undefined
  addEventListener('resize', () => {
    clearTimeout(timer)
    timer = setTimeout(() => {
      const width = Math.max(outerWidth, Math.min(minWidth, screen.availWidth - FRAME))
      const height = Math.max(outerHeight, Math.min(minHeight, screen.availHeight - FRAME))
      if (width > outerWidth || height > outerHeight)
        void askShell('resize', { width, height }).catch(() => {})
    }, SETTLED)
  })
}
