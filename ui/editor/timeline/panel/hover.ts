import { type PointerEvent, useMemo } from 'react'
import { clipUnder, zoneAt } from '../clipPress'
import type { Stage } from '../stage'

const INTERVAL = 50

/** What lies under the pointer: the clip's time for the card, its edge for the pointer's shape. */
export const useClipHover = (stage: Stage) =>
  useMemo(() => {
    let waiting: ReturnType<typeof setTimeout> | undefined
    let latest: { element: HTMLElement; clientX: number; clientY: number } | null = null
    let marked: HTMLElement | null = null
    const mark = (element: HTMLElement | null, zone: string) => {
      if (marked !== element && marked) delete marked.dataset.zone
      marked = element
      if (!element) return
      if (zone === 'body') delete element.dataset.zone
      else element.dataset.zone = zone
    }
    const tell = () => {
      waiting = undefined
      const clip = latest && clipUnder(stage, latest.element)?.clip
      stage.hover.set(
        clip
          ? { clipId: clip.id, time: stage.timeAt(latest!.clientX), x: latest!.clientX, y: latest!.clientY }
          : null,
      )
    }
    return {
      move({ buttons, target, clientX, clientY }: PointerEvent) {
        if (buttons) return
        const element = (target as Element).closest<HTMLElement>('[data-clip-id]')
        mark(element, element ? zoneAt(element.getBoundingClientRect(), clientX) : 'body')
        latest = element && { element, clientX, clientY }
        waiting ??= setTimeout(tell, INTERVAL)
      },
      leave() {
        clearTimeout(waiting)
        waiting = undefined
        latest = null
        mark(null, 'body')
        stage.hover.set(null)
      },
    }
  }, [stage])
