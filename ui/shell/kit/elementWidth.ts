import { useCallback, useState } from 'react'

/** Width of an element in pixels: 0 until it is known; a hidden one keeps its last width. */
export function useElementWidth(): [ref: (element: HTMLElement | null) => void, width: number] {
  const [width, setWidth] = useState(0)
  const ref = useCallback((element: HTMLElement | null) => {
    if (!element) return
    const take = (next: number) => next > 0 && setWidth(next)
    take(element.offsetWidth)
    const observer = new ResizeObserver(() => take(element.offsetWidth))
    observer.observe(element)
    return () => observer.disconnect()
  }, [])
  return [ref, width]
}
