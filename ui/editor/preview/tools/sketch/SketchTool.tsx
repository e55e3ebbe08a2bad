import { type PointerEvent, useEffect, useRef, useState } from 'react'
import { clipAtTime, middleAt, positionAt } from '@/common/layout'
import type { Point } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import { useEditor, useEditorSelector, usePlayheadContext } from '@/ui/editor/state'
import { usePreviewScope } from '../../panel/previewScope'
import { layersOf } from '../boxes'
import { listOf, pointFromMiddle } from '../CanvasDrawing'
import { HandSurface, type HandToolProps } from '../handwork/HandTool'
import { inFilmTime, type Sample } from './way'

/** Lets a clip go the way that the mouse draws while the film plays. */
export function SketchTool(props: HandToolProps) {
  const clipId = useEditorSelector((state) => (state.motionSketchActive ? state.selectedClipId : null))
  const clip = clipId ? props.clips.find(({ id }) => id === clipId) : undefined
  return clip && !clip.locked ? <SketchSurface key={clip.id} {...props} clip={clip} /> : null
}

function SketchSurface({ clip, canvas, scale, pan, sceneAt }: HandToolProps & { clip: ActiveClip }) {
  const { dispatch, playhead } = useEditor()
  const { seek, play, pause } = usePlayheadContext()
  const { elements } = usePreviewScope()
  const frame = useRef<SVGSVGElement>(null)
  /** The hand's own times are steadier than those at which a busy page looks. */
  const hand = useRef<Sample[]>([])
  const place = useRef<Point | null>(null)
  const began = useRef(0)
  /** How far the film has come: in a loop it goes back, and the way ends there. */
  const until = useRef(0)
  const [drawn, setDrawn] = useState<readonly Sample[]>([])
  const latest = useRef(clip)
  latest.current = clip

  const placeAt = (event: PointerEvent) => pointFromMiddle(frame.current!, event, { canvas, scale })
  /** The clip is seen where the hand is, before it has keyframes there. */
  const showAt = (at: Point | null) => {
    const own = middleAt(latest.current, sceneAt(playhead.getTime()))
    for (const { style } of layersOf(latest.current, elements))
      style.translate = at ? `${at.x - own.x}px ${at.y - own.y}px` : ''
  }
  const cancel = () => {
    if (place.current) {
      pause()
      showAt(null)
    }
    place.current = null
    hand.current = []
    setDrawn([])
  }
  function finish() {
    if (!place.current) return
    const end = Math.max(until.current, playhead.getTime())
    const way = inFilmTime(hand.current, performance.now(), [began.current, end])
    cancel()
    if (!way.length) return
    const samples = way.map(({ time, ...point }) => {
      const { posX, posY } = positionAt(clipAtTime(latest.current, time), sceneAt(time), point)
      return { time, posX: Math.round(posX), posY: Math.round(posY) }
    })
    dispatch({ type: 'APPLY_MOTION_SKETCH', payload: { clipId: clip.id, samples } })
    seek(began.current)
  }
  const follow = () => {
    if (!place.current) return
    const { start, duration } = latest.current
    const now = playhead.getTime()
    if (now >= start + duration || now < until.current) return finish()
    until.current = now
    showAt(place.current)
    setDrawn([...hand.current])
    requestAnimationFrame(follow)
  }
  // Also when the film has played past the clip, which is no longer shown then.
  const ending = useRef(finish)
  ending.current = finish
  useEffect(() => () => ending.current(), [])

  function press(event: PointerEvent) {
    if (event.button !== 0) return
    event.currentTarget.setPointerCapture(event.pointerId)
    place.current = placeAt(event)
    hand.current = [{ at: event.timeStamp, ...place.current }]
    began.current = until.current = playhead.getTime()
    play()
    follow()
  }
  return (
    <HandSurface
      ref={frame}
      {...{ canvas, scale, pan }}
      testId="sketch-tool"
      className="cursor-crosshair"
      hint={drawn.length ? null : 'Drücken und ziehen: Der Film läuft, und der Clip geht deinen Weg mit'}
      onLeave={() => {
        cancel()
        dispatch({ type: 'SET_MOTION_SKETCH_MODE', payload: false })
      }}
      doneLabel="Abbrechen"
      onPointerDown={press}
      onPointerMove={(event) => {
        if (!place.current) return
        place.current = placeAt(event)
        hand.current.push({ at: event.timeStamp, ...place.current })
      }}
      onPointerUp={finish}
      onPointerCancel={cancel}
    >
      <polyline points={listOf(drawn, canvas)} className="fill-none stroke-accent" strokeWidth={2 / scale} />
    </HandSurface>
  )
}
