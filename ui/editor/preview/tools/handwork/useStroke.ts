import { type PointerEvent, useRef, useState } from 'react'
import type { Point } from '@/common/project'

/** A line that the hand draws, in the places that `placeAt` tells. */
export function useStroke(placeAt: (event: PointerEvent) => Point) {
  /** Presses and moves come faster than the page is drawn. */
  const points = useRef<Point[]>([])
  const [drawn, setDrawn] = useState<readonly Point[]>([])
  const end = () => points.current.splice(0)
  return {
    drawn,
    begin(event: PointerEvent) {
      event.currentTarget.setPointerCapture(event.pointerId)
      points.current = [placeAt(event)]
      setDrawn([...points.current])
    },
    follow(event: PointerEvent, at?: Point) {
      if (!points.current.length) return
      points.current.push(at ?? placeAt(event))
      setDrawn([...points.current])
    },
    /** Answers the whole line, which stays to be seen until it is dropped. */
    end,
    drop() {
      end()
      setDrawn([])
    },
  }
}
