import { type RefObject, useCallback, useLayoutEffect, useState } from 'react'
import { whenResized } from './events'

/** The room inside of an element in pixels: 0 until it is known. */
export function useInnerSize(ref: RefObject<HTMLElement | null>) {
  const [size, setSize] = useState({ width: 0, height: 0 })
  useLayoutEffect(() => {
    const element = ref.current
    if (!element) return
    const measure = () => setSize({ width: element.clientWidth, height: element.clientHeight })
    measure()
    return whenResized(element, measure)
  }, [ref])
  return size
}

/** Width of an element in pixels: 0 until it is known; a hidden one keeps its last width. */
export function useElementWidth(): [ref: (element: HTMLElement | null) => void, width: number] {
  const [width, setWidth] = useState(0)
  const ref = useCallback((element: HTMLElement | null) => {
    if (!element) return
    const take = (next: number) => next > 0 && setWidth(next)
    take(element.offsetWidth)
    return whenResized(element, () => take(element.offsetWidth))
  }, [])
  return [ref, width]
}
