import { type RefObject, useCallback, useEffect, useRef } from 'react'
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
  const view = clampView(stored, duration, laneWidth)
  const room = useRef({ duration, laneWidth, headWidth })
  room.current = { duration, laneWidth, headWidth }
  const change = useCallback(
    (next: (view: TimeView) => TimeView) =>
      setView((old) => {
        const { duration, laneWidth } = room.current
        return clampView(next(clampView(old, duration, laneWidth)), duration, laneWidth)
      }),
    [setView],
  )
  useEffect(() => {
    const element = panel.current
    const turn = (event: WheelEvent) => {
      const { deltaX, deltaY, altKey, shiftKey } = event
      if (altKey) {
        event.preventDefault()
        const x = event.clientX - element!.getBoundingClientRect().left - room.current.headWidth
        change((old) => zoomAt(old, x, Math.exp(-(deltaY || deltaX) * WHEEL_ZOOM)))
      } else if (shiftKey || Math.abs(deltaX) > Math.abs(deltaY)) {
        event.preventDefault()
        const pixels = deltaX || deltaY
        change((old) => ({ ...old, scrollTicks: old.scrollTicks + ticksOfWidth(pixels, old) }))
      }
    }
    // Only a listener of this kind can keep the page from scrolling.
    return element ? listen(element, { wheel: turn }, { passive: false }) : undefined
  }, [panel, change])
  return { view, change }
}
