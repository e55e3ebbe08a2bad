import { type RefObject, useEffect, useRef } from 'react'
import { clamp } from '@/common/basics'
import type { Point } from '@/common/project'
import { PAN_ZERO, PREVIEW_ZOOM_MAX, PREVIEW_ZOOM_MIN, type Scales, scaleToFit } from '@/common/view'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { listen, useInnerSize, wheelZoom } from '@/ui/shell/kit'

const MIDDLE_BUTTON = 1
/** Screen pixels of the picture that stay in sight however far it is moved. */
const KEPT_IN_SIGHT = 48

interface CanvasView {
  /** Screen pixels of one canvas pixel. */
  scale: number
  /** Shift in screen pixels. */
  pan: Point
  /** The same on each axis: a picture that fills the viewer may differ there by a part of a pixel. */
  scales: Scales
  isZoomed: boolean
}

export function useCanvasView(
  viewport: RefObject<HTMLElement | null>,
  width: number,
  height: number,
  isWhole = false,
): CanvasView {
  const size = useInnerSize(viewport)
  const zoom = useEditorSelector((state) => state.previewZoom)
  const pan = useEditorSelector((state) => state.previewPan) ?? PAN_ZERO
  if (typeof zoom !== 'number' || isWhole) {
    const room = size.width > 0 && size.height > 0 ? size : { width, height }
    const scales = scaleToFit(room, { width, height })
    return { scale: scales.x, scales, pan: PAN_ZERO, isZoomed: false }
  }
  const scale = zoom / 100 / devicePixelRatio
  const kept = (shift: number, picture: number, room: number) => {
    const most = Math.max(0, (picture * scale + room) / 2 - KEPT_IN_SIGHT)
    return clamp(shift, -most, most)
  }
  return {
    scale,
    scales: { x: scale, y: scale },
    pan: { x: kept(pan.x, width, size.width), y: kept(pan.y, height, size.height) },
    isZoomed: true,
  }
}

/**
 * Zooms around the pointer with Ctrl and the wheel, and moves a zoomed picture with the wheel alone or with the
 * middle button held.
 */
export function useViewGestures(viewport: RefObject<HTMLElement | null>, view: CanvasView) {
  const { dispatch } = useEditor()
  const latest = useRef(view)
  latest.current = view
  useEffect(() => {
    const element = viewport.current
    if (!element) return
    const moveTo = (pan: Point) => dispatch({ type: 'SET_PREVIEW_PAN', payload: pan })

    const onWheel = (event: WheelEvent) => {
      const { scale, pan, isZoomed } = latest.current
      if (event.ctrlKey || event.metaKey) {
        event.preventDefault()
        const before = scale * devicePixelRatio * 100
        const zoom = clamp(before * wheelZoom(event.deltaY), PREVIEW_ZOOM_MIN, PREVIEW_ZOOM_MAX)
        const box = element.getBoundingClientRect()
        const around = (pointer: number, middle: number, shift: number) => {
          const distance = pointer - middle - shift
          return shift + distance - (distance * zoom) / before
        }
        const x = around(event.clientX, box.left + box.width / 2, pan.x)
        const y = around(event.clientY, box.top + box.height / 2, pan.y)
        dispatch({ type: 'SET_PREVIEW_ZOOM', payload: { zoom, pan: { x, y } } })
      } else if (isZoomed) {
        event.preventDefault()
        const [dx, dy] = event.shiftKey ? [event.deltaY, event.deltaX] : [event.deltaX, event.deltaY]
        moveTo({ x: pan.x - dx, y: pan.y - dy })
      }
    }

    let end = () => {}
    const onMouseDown = (event: MouseEvent) => {
      if (event.button !== MIDDLE_BUTTON) return
      // The browser would scroll by itself.
      event.preventDefault()
      const { pan, isZoomed } = latest.current
      if (!isZoomed) return
      end()
      const follow = (move: MouseEvent) =>
        moveTo({ x: pan.x + move.clientX - event.clientX, y: pan.y + move.clientY - event.clientY })
      end = () => {
        stop()
        element.style.cursor = ''
      }
      element.style.cursor = 'grabbing'
      const stop = listen(window, { mousemove: follow, mouseup: end })
    }

    // React's own wheel listeners can't keep the page from zooming.
    const stop = listen(element, { wheel: onWheel, mousedown: onMouseDown }, { passive: false })
    return () => {
      end()
      stop()
    }
  }, [viewport, dispatch])
}
