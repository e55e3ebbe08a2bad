import { type RefObject, useEffect, useState } from 'react'
import { endingAll, shallowEqual } from '@/common/store'
import { listen, whenResized } from '@/ui/shell/kit'

/** Rows are drawn in blocks, so that most of a scroll only moves what is there. */
const BLOCK = 160

interface Size {
  width: number
  height: number
  /** Of the first visible block. */
  top: number
}

/** The size of a scrolling element and the part of it that must be drawn. */
export function useWindow(scroller: RefObject<HTMLElement | null>) {
  const [{ width, height, top }, setSize] = useState<Size>({ width: 0, height: 0, top: 0 })
  useEffect(() => {
    const element = scroller.current
    if (!element) return
    const measure = () => {
      const next = {
        width: element.clientWidth,
        height: element.clientHeight,
        top: Math.floor(element.scrollTop / BLOCK) * BLOCK,
      }
      setSize((old) => (shallowEqual(old, next) ? old : next))
    }
    measure()
    return endingAll(whenResized(element, measure), listen(element, { scroll: measure }, { passive: true }))
  }, [scroller])
  return { width, height, from: top - BLOCK, to: top + height + 2 * BLOCK }
}
