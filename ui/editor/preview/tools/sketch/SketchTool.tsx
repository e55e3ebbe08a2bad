import { type PointerEvent, useEffect, useEffectEvent, useRef, useState } from 'react'
import { clipAtTime, middleAt, positionAt } from '@/common/layout'
import { clipEnd, type Point } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import { useEditor, usePlayheadContext } from '@/ui/editor/state'
import { usePreviewScope } from '../../panel/previewScope'
import { layersOf } from '../boxes'
import { listOf } from '../CanvasDrawing'
import { HandSurface, type HandToolProps, useChosenClip } from '../handwork/HandTool'
import { inFilmTime, type Sample } from './way'

/** Lets a clip go the way that the mouse draws while the film plays. */
export function SketchTool(props: HandToolProps) {
  const clip = useChosenClip(props.clips, (state) => state.motionSketchActive)
  return clip && <SketchSurface key={clip.id} {...props} clip={clip} />
}

function SketchSurface({ clip, canvas, scale, pan, sceneAt }: HandToolProps & { clip: ActiveClip }) {
  const { dispatch, playhead } = useEditor()
  const { seek, play, pause } = usePlayheadContext()
  const { elements } = usePreviewScope()
  /** The hand's own times are steadier than those at which a busy page looks. */
  const hand = useRef<Sample[]>([])
  const place = useRef<Point | null>(null)
  const began = useRef(0)
  /** How far the film has come: in a loop it goes back, and the way ends there. */
  const until = useRef(0)
  const [drawn, setDrawn] = useState<readonly Sample[]>([])
  const latest = useRef(clip)
  latest.current = clip

  /** The clip is seen where the hand is, before it has keyframes there. */
  const showAt = (at: Point | null) => {
    const own = middleAt(latest.current, sceneAt(playhead.getTime()))
    for (const { style } of layersOf(latest.current, elements))
      style.translate = at ? `${at.x - own.x}px ${at.y - own.y}px` : ''
  }
  const cancel = () => {
    if (place.current) {
      pause()
      seek(began.current)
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
  }
  const follow = () => {
    if (!place.current) return
    const now = playhead.getTime()
    if (now >= clipEnd(latest.current) || now < until.current) return finish()
    until.current = now
    showAt(place.current)
    setDrawn([...hand.current])
    requestAnimationFrame(follow)
  }
  // Also when the film has played past the clip, which is no longer shown then.
  const ending = useEffectEvent(finish)
  useEffect(() => () => ending(), [])

  function press(at: Point, { timeStamp }: PointerEvent) {
    place.current = at
    hand.current = [{ at: timeStamp, ...at }]
    began.current = until.current = playhead.getTime()
    play()
    follow()
  }
  return (
    <HandSurface
      {...{ canvas, scale, pan }}
      testId="sketch-tool"
      className="cursor-crosshair"
      hint={drawn.length ? null : 'Drücken und ziehen: Der Film läuft, und der Clip geht deinen Weg mit'}
      onLeave={() => {
        cancel()
        dispatch({ type: 'SET_MOTION_SKETCH_MODE', payload: false })
      }}
      doneLabel="Abbrechen"
      onPress={press}
      onMove={(at, { timeStamp }) => {
        if (!place.current) return
        place.current = at
        hand.current.push({ at: timeStamp, ...at })
      }}
      onPointerUp={finish}
      onPointerCancel={cancel}
    >
      <polyline points={listOf(drawn)} className="fill-none stroke-accent" strokeWidth={2 / scale} />
    </HandSurface>
  )
}
