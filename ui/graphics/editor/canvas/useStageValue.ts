/*
 * Gathers what the canvas works with into one memoised stage: the graphic's own members, the time,
 * the locked layers and the conversions of points. A pointer goes through toView into the
 * viewport, through toComp into the composition, and toPixel rounds the result.
 */
import { type RefObject, useMemo, useRef } from 'react'
import { buildLayerTree, type CompFrame, type GraphicCompBody } from '@/common/graphics'
import { type GraphicEditor, useGestureTransaction } from '../editing'
import { compToScreen, pickableLayerTree, screenToComp, type ViewPlace } from '../hit'
import { useGraphicView } from '../view'
import type { Stage } from './stage'

/** Screen pixels around a layer within which a press still means it. */
const HIT_TOLERANCE_PX = 6

export function useStageValue(
  graphic: GraphicEditor & { comp: GraphicCompBody; compId: string },
  viewport: RefObject<HTMLElement | null>,
  place: ViewPlace,
): Stage {
  const time = useGraphicView((view) => view.time)
  const gestures = useGestureTransaction()
  // A drag goes on while the picture is moved or enlarged under it.
  const latest = useRef(place)
  latest.current = place
  return useMemo(() => {
    const { doc, comp, compId } = graphic
    let frame: CompFrame | undefined
    const toView: Stage['toView'] = ({ clientX, clientY }) => {
      const box = viewport.current?.getBoundingClientRect()
      return [clientX - (box?.left ?? 0), clientY - (box?.top ?? 0)]
    }
    const toComp: Stage['toComp'] = (pointer) => screenToComp(toView(pointer), latest.current)
    return {
      ...graphic,
      time,
      place,
      // Built at the first reading and kept until the memo is renewed, so a stage that nobody
      // picks from costs no tree.
      get frame() {
        frame ??= pickableLayerTree(buildLayerTree(doc!, compId, time), comp, time)
        return frame
      },
      gestures,
      tolerance: HIT_TOLERANCE_PX / (place.zoom || 1),
      lockedIds: new Set(comp.layers.filter(({ switches }) => switches.locked).map(({ id }) => id)),
      toView,
      toComp,
      toPixel(pointer) {
        // Above a zoom of 2 points snap to tenths: 12.34 becomes 12.3, and 12 below that.
        const steps = latest.current.zoom > 2 ? 10 : 1
        const [x, y] = toComp(pointer)
        return [Math.round(x * steps) / steps, Math.round(y * steps) / steps]
      },
      // Takes the place of this render, while toComp reads the latest one even for a drag that
      // holds an older stage.
      toScreen: (point) => compToScreen(point, place),
    }
  }, [graphic, viewport, place, time, gestures])
}
