import { type PointerEvent, type RefObject, useEffect, useRef, useState } from 'react'
import type { Gesture as EditGesture } from '@/common/editing'
import { effectiveGuideAreas, type Point } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import { useEditor } from '@/ui/editor/state'
import { placementOf } from '../layers/style'
import { parentTransforms } from '../layers/style/parents'
import { usePreviewScope } from '../panel/previewScope'
import { boundsOf, type DrawnBox, drawnBoxOf, layersOf, onCanvas } from './boxes'
import {
  type DragRoom,
  dragged,
  type GestureStart,
  type GestureStep,
  type Handle,
  resized,
  rotated,
  widened,
} from './gestures'

/** Screen pixels that a hand may tremble in a press. */
const STILL = 2

interface Gesture extends GestureStart {
  clip: ActiveClip
  box: DrawnBox
  handle: Handle | 'move'
  hasMoved: boolean
  room: DragRoom
  step?: GestureStep
  /** While the lines of a text break anew. */
  widening?: EditGesture
  /** What a press that moves nothing means. */
  onPress?: () => void
}

const isWidening = ({ clip, handle }: Gesture) => clip.type === 'text' && (handle === 'ml' || handle === 'mr')

interface GestureSettings {
  clips: readonly ActiveClip[]
  canvas: { width: number; height: number }
  time: number
  unit: number
  surface: RefObject<HTMLElement | null>
  toCanvas: (event: PointerEvent) => Point
}

/** Follows the pointer with a clip's layer; the project learns of it once, at the end. */
export function useTransformGesture(settings: GestureSettings) {
  const { clips, canvas, time, unit, surface, toCanvas } = settings
  const { beginGesture, dispatch, getState } = useEditor()
  const { elements } = usePreviewScope()
  const gesture = useRef<Gesture | null>(null)
  const [live, setLive] = useState<GestureStep | null>(null)

  function show(step: GestureStep | null) {
    for (const layer of gesture.current ? layersOf(gesture.current.clip, elements) : []) {
      layer.style.transformOrigin = step ? '0 0' : ''
      layer.style.transform = step ? step.live.toString() : ''
    }
    setLive(step)
  }
  const commit = (clipId: string, props: GestureStep['props']) =>
    dispatch({ type: 'UPDATE_CLIP_PROPS_BATCH', payload: { clipId, props, currentTime: time } })

  /** The guides and neighbours that a moved clip can snap to. */
  function roomOf(clip: ActiveClip, box: DrawnBox): DragRoom {
    const { guides, gridSnap, gridSpacing } = getState()
    const leader = new DOMMatrix(parentTransforms(clip, clips).join(' ')).inverse()
    return {
      canvas,
      bounds: boundsOf(box),
      others: clips.flatMap((other) => {
        const otherBox = other.id === clip.id ? null : drawnBoxOf(other, elements)
        return otherBox ? [boundsOf(otherBox)] : []
      }),
      settings: { guides, gridSnap, gridSpacing, safeAreas: effectiveGuideAreas(getState()) },
      toOwn: ({ x, y }) => ({ x: leader.a * x + leader.c * y, y: leader.b * x + leader.d * y }),
    }
  }

  function begin(event: PointerEvent, clip: ActiveClip, handle: Gesture['handle'], onPress?: () => void) {
    const box = drawnBoxOf(clip, elements)
    if (!box) return
    surface.current!.setPointerCapture(event.pointerId)
    gesture.current = {
      clip,
      box,
      handle,
      onPress,
      hasMoved: false,
      place: placementOf(clip),
      from: toCanvas(event),
      middle: onCanvas(box, 0, 0),
      room: roomOf(clip, box),
    }
  }

  function move(event: PointerEvent) {
    const current = gesture.current
    if (!current) return
    const to = toCanvas(event)
    const { from, handle, clip, box } = current
    const isFirst = !current.hasMoved
    if (isFirst && Math.hypot(to.x - from.x, to.y - from.y) < STILL * unit) return
    current.hasMoved = true
    if (isWidening(current)) {
      // The lines break anew on the way, so the project itself has to follow; all of it is one step.
      if (isFirst) current.widening = beginGesture()
      const start = { ...current, width: box.width, matrix: box.matrix, props: clip.props ?? {} }
      return commit(clip.id, widened(start, to, handle as 'ml' | 'mr'))
    }
    current.step =
      handle === 'move'
        ? dragged(current, to, event.shiftKey, current.room)
        : handle === 'rotate'
          ? rotated(current, to, event.shiftKey)
          : resized(current, to)
    show(current.step)
  }

  function end(isKept: boolean) {
    const current = gesture.current
    if (!current) return
    if (current.step) show(null)
    gesture.current = null
    if (!current.hasMoved) {
      if (isKept) current.onPress?.()
    } else if (isWidening(current)) {
      if (isKept) current.widening?.end()
      else current.widening?.cancel()
    } else if (isKept && current.step) commit(current.clip.id, current.step.props)
  }

  // Playback may begin in the middle of a drag.
  const cancel = useRef(() => {})
  cancel.current = () => end(false)
  useEffect(() => () => cancel.current(), [])

  return { live, begin, move, end }
}
