import { type PointerEvent, useRef } from 'react'
import { actionWith, type EditorAction, simplifyPolyline } from '@/common/editing'
import { createEffectInstance } from '@/common/editing/effects'
import type { Keyframe, Point } from '@/common/project'
import { isInPixels } from '@/ui/editor/kit'
import { useEditor } from '@/ui/editor/state'
import { listOf } from '../CanvasDrawing'
import { drawnPlace } from '../handwork/clipSpace'
import { fullSizeOf } from '../handwork/fullSize'
import { HandSurface, type HandToolProps, useWorkedClip, type WorkedClip } from '../handwork/HandTool'
import { useStroke } from '../handwork/useStroke'

const EFFECT = 'write-on'
/** Pixels that a drawn line may be missed by; the effect rounds it again. */
const TOLERANCE = 1.5
/** Seconds: a stroke that was drawn in one go is still seen growing. */
const QUICKEST = 0.4

/** Draws the line along which a stroke writes itself, as fast as it was drawn. */
export function WriteOnTool(props: HandToolProps) {
  const worked = useWorkedClip('writeOn', props, { takes: 'all' })
  return worked ? <WriteOnSurface key={worked.clip.id} {...props} {...worked} /> : null
}

function WriteOnSurface({ clip, space, canvas, scale, pan, time, sceneAt }: HandToolProps & WorkedClip) {
  const { apply, dispatch } = useEditor()
  const began = useRef(0)
  const size = fullSizeOf({ clip, space }, canvas)

  const stroke = useStroke()
  /** What the page draws takes its stroke along, wherever it goes. */
  function pathOf(way: readonly Point[]) {
    const onClip = drawnPlace(clip, sceneAt(time))?.toClip
    const pathPoints = simplifyPolyline(
      way.map(onClip ?? ((point) => size.toPixels(space.toPicture(point)))),
      TOLERANCE,
    ).map(({ x, y }) => ({ x: Math.round(x * 10) / 10, y: Math.round(y * 10) / 10 }))
    // Titles and shapes are scaled themselves in a film of another size.
    const pathSize = isInPixels(clip) ? [] : [size.width, size.height]
    return { pathPoints, pathSize, pathOnClip: onClip !== undefined }
  }
  function press(at: Point, { timeStamp }: PointerEvent) {
    stroke.begin(at)
    began.current = timeStamp
  }
  function end(event: PointerEvent) {
    const way = stroke.end()
    stroke.drop()
    if (way.length < 3) return
    const start = clip.timelineClipTime
    const seconds = Math.max(QUICKEST, (event.timeStamp - began.current) / 1000)
    const key = (time: number, value: number): Keyframe<unknown> => ({ time, value, easing: 'linear' })
    const completion = [key(start, 0), key(Math.min(clip.duration, start + seconds), 100)]
    const effectInstance = createEffectInstance(EFFECT, pathOf(way))
    if (!effectInstance) return
    const added: EditorAction = actionWith('ADD_EFFECT_INSTANCE', {
      clipId: clip.id,
      effectInstance: { ...effectInstance, keyframes: { completion } },
    })
    apply([added], { label: 'Strich zeichnen' })
    dispatch({ type: 'SET_TOOL_MODE', payload: { mode: 'select' } })
  }
  return (
    <HandSurface
      {...{ canvas, scale, pan }}
      testId="write-on-tool"
      className="cursor-crosshair"
      hint="Zeichne eine Linie: Sie schreibt sich ab diesem Bild von selbst"
      doneLabel="Abbrechen"
      onPress={press}
      onMove={stroke.follow}
      onPointerUp={end}
      onPointerCancel={stroke.drop}
    >
      <polyline
        points={listOf(stroke.drawn)}
        className="fill-none stroke-white"
        strokeWidth={8}
        strokeLinecap="round"
        strokeLinejoin="round"
      />
    </HandSurface>
  )
}
