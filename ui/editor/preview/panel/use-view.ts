import { type RefObject, useEffect, useLayoutEffect, useState } from 'react'
import { PAN_ZERO, PREVIEW_ZOOM_MAX, PREVIEW_ZOOM_MIN } from '@/common/view'
import { useEditor, useEditorSelector } from '@/ui/editor/state'

const WHEEL_STEP = 1.0015

/** How the canvas stands in the viewer: its scale on the screen and its shift in screen pixels. */
export function useCanvasView(viewport: RefObject<HTMLElement | null>, width: number, height: number) {
  const [size, setSize] = useState({ width: 0, height: 0 })
  const zoom = useEditorSelector((state) => state.previewZoom)
  const pan = useEditorSelector((state) => state.previewPan) ?? PAN_ZERO
  useLayoutEffect(() => {
    const element = viewport.current
    if (!element) return
    const measure = () => setSize({ width: element.clientWidth, height: element.clientHeight })
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    return () => observer.disconnect()
  }, [viewport])
  const fit = Math.min(size.width / width, size.height / height) || 1
  const scale = typeof zoom === 'number' ? zoom / 100 / devicePixelRatio : fit
  return { scale, pan: typeof zoom === 'number' ? pan : PAN_ZERO }
}

/** Zooms around the pointer with Ctrl and the wheel, and moves a zoomed picture with the wheel alone. */
export function useWheelZoom(viewport: RefObject<HTMLElement | null>, scale: number) {
  const editor = useEditor()
  useEffect(() => {
    const element = viewport.current
    if (!element) return
    const onWheel = (event: WheelEvent) => {
      const { previewZoom, previewPan = PAN_ZERO } = editor.getState()
      const isZoomed = typeof previewZoom === 'number'
      const pan = isZoomed ? previewPan : PAN_ZERO
      if (event.ctrlKey || event.metaKey) {
        event.preventDefault()
        const before = scale * devicePixelRatio * 100
        const zoom = Math.min(
          PREVIEW_ZOOM_MAX,
          Math.max(PREVIEW_ZOOM_MIN, before * WHEEL_STEP ** -event.deltaY),
        )
        const box = element.getBoundingClientRect()
        const around = (pointer: number, middle: number, shift: number) => {
          const distance = pointer - middle - shift
          return shift + distance - (distance * zoom) / before
        }
        const x = around(event.clientX, box.left + box.width / 2, pan.x)
        const y = around(event.clientY, box.top + box.height / 2, pan.y)
        editor.dispatch({ type: 'SET_PREVIEW_ZOOM', payload: { zoom, pan: { x, y } } })
      } else if (isZoomed) {
        event.preventDefault()
        const [dx, dy] = event.shiftKey ? [event.deltaY, event.deltaX] : [event.deltaX, event.deltaY]
        editor.dispatch({ type: 'SET_PREVIEW_PAN', payload: { x: pan.x - dx, y: pan.y - dy } })
      }
    }
    // React's own wheel listeners can't keep the page from zooming.
    element.addEventListener('wheel', onWheel, { passive: false })
    return () => element.removeEventListener('wheel', onWheel)
  }, [viewport, scale, editor])
}
