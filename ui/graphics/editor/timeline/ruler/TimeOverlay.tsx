import { useEffect, useRef } from 'react'
import { graphicViewStore } from '../../view'
import { type TimeView, xOfTicks } from '../axis/timeView'

interface TimeOverlayProps {
  view: TimeView
  duration: number
  width: number
  /** The ruler shows a tab that can be seen from afar. */
  hasTab?: boolean
}

/** The playhead and the end of the composition, over a ruler or its lanes. Follows the time without rendering. */
export function TimeOverlay({ view, duration, width, hasTab = false }: TimeOverlayProps) {
  const line = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const follow = () => {
      const element = line.current
      if (!element) return
      const x = xOfTicks(graphicViewStore.get().time, view)
      element.style.transform = `translateX(${x}px)`
      element.style.visibility = x < 0 || x > width ? 'hidden' : 'visible'
    }
    follow()
    return graphicViewStore.subscribe(follow)
  }, [view, width])
  const end = xOfTicks(duration, view)
  return (
    <div aria-hidden="true" className="pointer-events-none absolute inset-0 overflow-hidden">
      {end < width && (
        <div
          className="absolute inset-y-0 right-0 border-line border-l bg-surface/60"
          style={{ left: end }}
        />
      )}
      <div ref={line} data-playhead="" className="absolute inset-y-0 left-0 -ml-px w-px bg-accent">
        {hasTab && <span className="absolute bottom-0 -left-1 h-2 w-[9px] rounded-t-sm bg-accent" />}
      </div>
    </div>
  )
}
