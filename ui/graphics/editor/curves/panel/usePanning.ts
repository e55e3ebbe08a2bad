/*
 * Turns pointer and wheel input over the curve area into changes of the graph in graphicViewStore,
 * which holds pan and zoom for the whole editor. The wheel is handled by a listener on the element
 * itself, while presses come in through the returned press handler. A panning press hands over to
 * trackPointerDrag until release, and isGrabbed is true for just that time.
 */
import { type PointerEvent, type RefObject, useEffect, useState } from 'react'
import { listen } from '@/ui/shell/kit'
import { trackPointerDrag, useSpaceHeld } from '../../editing'
import { graphicViewStore } from '../../view'
import { zoomAxis } from '../model/plane'

/**
 * Zoom per wheel unit, used as an exponent: a delta of 100 gives exp(-0.2), about 0.82, and -100
 * gives about 1.22, so equal turns back and forth cancel out.
 */
const WHEEL = 0.002

/** Moves the paper by the middle button, or by Space and the left one, and zooms it by the wheel. */
export function usePanning(area: RefObject<HTMLElement | null>) {
  const isSpaceHeld = useSpaceHeld()
  const [isGrabbed, setGrabbed] = useState(false)

  useEffect(() => {
    const element = area.current!
    const turn = (event: WheelEvent) => {
      event.preventDefault()
      const box = element.getBoundingClientRect()
      // Some systems report a wheel turned with a modifier key as sideways movement, so deltaX
      // stands in when deltaY is 0.
      const factor = Math.exp(-(event.deltaY || event.deltaX) * WHEEL)
      const { graph } = graphicViewStore.get()
      graphicViewStore.set({
        graph: event.altKey
          ? zoomAxis(graph, 1, event.clientY - box.top, factor)
          : zoomAxis(graph, 0, event.clientX - box.left, factor),
      })
    }
    // A passive listener may not call preventDefault, and the page would scroll along with the
    // zoom.
    return listen(element, { wheel: turn }, { passive: false })
  }, [area])

  const start = ({ clientX, clientY }: PointerEvent) => {
    // The graph as it was at the press. Each move adds the whole distance from the press to this
    // pan, so rounding and skipped events don't add up.
    const { graph } = graphicViewStore.get()
    setGrabbed(true)
    trackPointerDrag(
      (event) =>
        graphicViewStore.set({
          graph: {
            ...graph,
            pan: [graph.pan[0] + event.clientX - clientX, graph.pan[1] + event.clientY - clientY],
          },
        }),
      () => setGrabbed(false),
    )
  }
  return {
    isGrabbed,
    isSpaceHeld,
    press(event: PointerEvent) {
      // Checked before the plain left button, so that panning with Space keeps the selected keys;
      // a left press without Space clears them.
      if (event.button === 1 || (event.button === 0 && isSpaceHeld)) {
        event.preventDefault()
        start(event)
      } else if (event.button === 0) graphicViewStore.set({ selectedKeyIds: [] })
    },
  }
}
