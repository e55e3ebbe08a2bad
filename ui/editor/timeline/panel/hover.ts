import { type PointerEvent, useMemo } from 'react'
import { clipUnder, zoneAt } from '../clip-press'
import type { Stage } from '../stage'

const INTERVAL = 50

/** What lies under the pointer: the clip's time for the card, its edge for the pointer's shape. */
export function useClipHover(stage: Stage) {
  return useMemo(() => {
    let last = 0
    let marked: HTMLElement | null = null
    const mark = (element: HTMLElement | null, zone: string) => {
      if (marked !== element && marked) delete marked.dataset.zone
      marked = element
      if (!element) return
      if (zone === 'body') delete element.dataset.zone
      else element.dataset.zone = zone
    }
    return {
      move(event: PointerEvent) {
        if (event.buttons) return
        const element = (event.target as Element).closest<HTMLElement>('[data-clip-id]')
        mark(element, element ? zoneAt(element.getBoundingClientRect(), event.clientX) : 'body')
        const now = performance.now()
        if (now - last < INTERVAL) return
        last = now
        const clip = clipUnder(stage, element)?.clip
        stage.hover.set(
          clip
            ? { clipId: clip.id, time: stage.timeAt(event.clientX), x: event.clientX, y: event.clientY }
            : null,
        )
      },
      leave() {
        mark(null, 'body')
        stage.hover.set(null)
      },
    }
  }, [stage])
}
