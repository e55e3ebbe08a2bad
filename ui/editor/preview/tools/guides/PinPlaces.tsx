import { findClip, hasPlace } from '@/common/project'
import { RESPONSIVE_PINS } from '@/ui/editor/kit'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { pinPlace } from '../../overlays/AnchorPins'
import { CanvasDrawing, type CanvasView } from '../CanvasDrawing'
import { planPins } from './planPins'

/** Lets the selected clips be held at one of the points that lie over the picture. */
export function PinPlaces({ canvas, scale, pan }: CanvasView) {
  const { apply, getState, playhead } = useEditor()
  const isShown = useEditorSelector((state) => state.responsiveDesignMode)
  const clip = useEditorSelector((state) => findClip(state.tracks, state.selectedClipId)?.clip)
  if (!isShown || !clip || !hasPlace(clip)) return null
  return (
    <CanvasDrawing {...{ canvas, scale, pan }} className="z-30">
      {RESPONSIVE_PINS.map((pin) => {
        const [cx, cy] = pinPlace(pin, canvas, 1 / scale)
        return (
          <circle
            key={pin.pin}
            data-pin={pin.pin}
            cx={cx}
            cy={cy}
            r={11 / scale}
            className="pointer-events-auto cursor-pointer fill-transparent hover:fill-accent/30"
            onPointerDown={(event) => {
              if (event.button !== 0) return
              event.stopPropagation()
              apply(planPins(getState(), clip, pin, playhead.getTime()), { label: 'Ankerpunkt' })
            }}
          >
            <title>{pin.label}</title>
          </circle>
        )
      })}
    </CanvasDrawing>
  )
}
