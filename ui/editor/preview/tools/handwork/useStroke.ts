import { useRef, useState } from 'react'
import type { Point } from '@/common/project'

/** A line that the hand draws. */
export function useStroke() {
  /** Presses and moves come faster than the page is drawn. */
  const points = useRef<Point[]>([])
  const [drawn, setDrawn] = useState<readonly Point[]>([])
  const end = () => points.current.splice(0)
  return {
    drawn,
    begin(at: Point) {
      points.current = [at]
      setDrawn([at])
    },
    follow(at: Point) {
      if (!points.current.length) return
      points.current.push(at)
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
