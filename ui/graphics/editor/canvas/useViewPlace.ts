import { type RefObject, useEffect, useEffectEvent, useLayoutEffect, useMemo, useState } from 'react'
import { flushSync } from 'react-dom'
import { clamp } from '@/common/basics'
import type { Vec2 } from '@/common/graphics'
import { listen, useInnerSize, wheelZoom } from '@/ui/shell/kit'
import { fitZoom, type ViewPlace } from '../hit'
import { graphicViewStore, useGraphicView } from '../view'

const LEAST_ZOOM = 0.02
const MOST_ZOOM = 16

/** So many steps across a composition: a picture that is moved is drawn anew only now and then. */
const STEPS = 16

/** What the viewport shows of a composition and a little more, in its pixels; none when that is all of it. */
function useSeenPart({ zoom, pan }: ViewPlace, [roomX, roomY]: Vec2, width: number, height: number) {
  const low = (pan: number, size: number) => Math.max(0, Math.floor((-pan / zoom / size) * STEPS))
  const high = (pan: number, room: number, size: number) =>
    Math.min(STEPS, Math.ceil(((room - pan) / zoom / size) * STEPS))
  const [left, top] = [low(pan[0], width), low(pan[1], height)]
  const [right, bottom] = [high(pan[0], roomX, width), high(pan[1], roomY, height)]
  return useMemo(() => {
    const [w, h] = [right - left, bottom - top]
    if (!(w > 0 && h > 0) || (w === STEPS && h === STEPS)) return null
    const [x, y] = [width / STEPS, height / STEPS]
    return { x: left * x, y: top * y, w: w * x, h: h * y }
  }, [left, top, right, bottom, width, height])
}

/** So much of the picture stays in sight, however far it is moved. */
const KEPT = 48

const inSight = (offset: Vec2, zoom: number, room: Vec2, picture: Vec2): Vec2 => {
  const held = (axis: 0 | 1) => {
    const most = Math.max(0, (room[axis] + picture[axis] * zoom) / 2 - KEPT)
    return clamp(offset[axis], -most, most)
  }
  return [held(0), held(1)]
}

/** Where the composition lies in the viewport, and the ways to move and enlarge it. */
export function useViewPlace(viewport: RefObject<HTMLElement | null>, width: number, height: number) {
  const { width: roomX, height: roomY } = useInnerSize(viewport)
  const [fits, setFits] = useState(true)
  const [offset, setOffset] = useState<Vec2>([0, 0])
  const zoom = useGraphicView((view) => view.zoom)
  useLayoutEffect(() => {
    if (fits && roomX > 0 && roomY > 0 && width > 0 && height > 0)
      graphicViewStore.set({ zoom: fitZoom([width, height], [roomX, roomY]) })
  }, [fits, roomX, roomY, width, height])

  const place = useMemo<ViewPlace>(
    () => ({
      zoom,
      // Whole pixels: between them the picture would be blurred.
      pan: [
        Math.round((roomX - width * zoom) / 2 + offset[0]),
        Math.round((roomY - height * zoom) / 2 + offset[1]),
      ],
    }),
    [zoom, roomX, roomY, width, height, offset],
  )

  const part = useSeenPart(place, [roomX, roomY], width, height)

  const move = (next: Vec2, at = graphicViewStore.get().zoom) =>
    setOffset(inSight(next, at, [roomX, roomY], [width, height]))
  /** What lies under the pointer, counted from the middle, stays there. */
  const enlarge = (next: number, pointer: Vec2 = [0, 0]) => {
    const around = (axis: 0 | 1) => pointer[axis] + ((offset[axis] - pointer[axis]) * next) / zoom
    setFits(false)
    move([around(0), around(1)], next)
    graphicViewStore.set({ zoom: next })
  }
  const onWheel = useEffectEvent((event: WheelEvent) => {
    event.preventDefault()
    if (!event.ctrlKey && !event.metaKey) {
      const [dx, dy] = event.shiftKey ? [event.deltaY, event.deltaX] : [event.deltaX, event.deltaY]
      move([offset[0] - dx, offset[1] - dy])
      return
    }
    const next = clamp(zoom * wheelZoom(event.deltaY), LEAST_ZOOM, MOST_ZOOM)
    const { left, top } = viewport.current!.getBoundingClientRect()
    enlarge(next, [event.clientX - left - roomX / 2, event.clientY - top - roomY / 2])
  })
  useEffect(() => {
    // Drawn as one: else the picture is enlarged before it moves, and quick turns get lost.
    const turn = (event: WheelEvent) => flushSync(() => onWheel(event))
    // React's own wheel listeners can't keep the page from zooming.
    return listen(viewport.current!, { wheel: turn }, { passive: false })
  }, [viewport])

  return {
    place,
    part,
    fits,
    offset,
    move,
    /** Null fits the whole picture in. */
    zoomTo(next: number | null) {
      if (next) return enlarge(next)
      setFits(true)
      setOffset([0, 0])
    },
  }
}
