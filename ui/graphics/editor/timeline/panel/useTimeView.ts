/*
 * Keeps scroll and zoom of the lanes for each composition and changes them by the wheel: Alt
 * zooms, Shift or a sideways turn scrolls, and a plain vertical turn is left to the page.
 */
import { type RefObject, useEffect, useEffectEvent } from 'react'
import { listen } from '@/ui/shell/kit'
import { useKept } from '@/ui/shell/store'
import { clampView, START_VIEW, type TimeView, ticksOfWidth, WHEEL_ZOOM, zoomAt } from '../axis/timeView'

/** The part of the time that the lanes show, moved and zoomed by the wheel. */
export function useTimeView(
  compId: string,
  panel: RefObject<HTMLElement | null>,
  { duration, laneWidth, headWidth }: { duration: number; laneWidth: number; headWidth: number },
) {
  const [stored, setView] = useKept<TimeView>(`${compId} time`, START_VIEW)
  const clamped = (view: TimeView) => clampView(view, duration, laneWidth)
  // Clamps before and after: the stored view may no longer fit a changed duration or width, and a
  // step must start from what is seen.
  const change = (next: (view: TimeView) => TimeView) => setView((old) => clamped(next(clamped(old))))
  const turn = useEffectEvent((event: WheelEvent) => {
    const { deltaX, deltaY, altKey, shiftKey } = event
    if (altKey) {
      event.preventDefault()
      const x = event.clientX - panel.current!.getBoundingClientRect().left - headWidth
      // The exponential makes equal turns back and forth cancel out, as long as no limit is hit.
      change((old) => zoomAt(old, x, Math.exp(-(deltaY || deltaX) * WHEEL_ZOOM)))
    } else if (shiftKey || Math.abs(deltaX) > Math.abs(deltaY)) {
      event.preventDefault()
      const pixels = deltaX || deltaY
      change((old) => ({ ...old, scrollTicks: old.scrollTicks + ticksOfWidth(pixels, old) }))
    }
  })
  // Only a listener of this kind can keep the page from scrolling.
  useEffect(() => listen(panel.current!, { wheel: turn }, { passive: false }), [panel])
  return { view: clamped(stored), change }
}
