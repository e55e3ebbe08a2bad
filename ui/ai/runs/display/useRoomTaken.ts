import { useLayoutEffect, useRef } from 'react'
import { whenResized } from '@/ui/shell/kit'

/** Tells the page's styles how much room an element takes at the bottom of the window: messages stand above it. */
export function useRoomTaken(name: `--${string}`, gap: number, isShown = true) {
  const taker = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const element = taker.current
    if (!isShown || !element) return
    const { style } = document.documentElement
    const stop = whenResized(element, () => {
      const { top } = element.getBoundingClientRect()
      style.setProperty(name, `${Math.max(0, innerHeight - top + gap)}px`)
    })
    return () => {
      stop()
      style.removeProperty(name)
    }
  }, [name, gap, isShown])
  return taker
}
