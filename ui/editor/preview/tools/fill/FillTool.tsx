import { type PointerEvent, useEffect, useRef, useState } from 'react'
import { simplifyPolyline } from '@/common/editing'
import type { Point } from '@/common/project'
import { useEditor } from '@/ui/editor/state'
import { globalToast } from '@/ui/shell/toast'
import { pointFromMiddle } from '../CanvasDrawing'
import {
  HandSurface,
  type HandToolProps,
  type Held,
  type LongToolProps,
  useHeldWork,
  useWorkedClip,
  type WorkedClip,
} from '../handwork/HandTool'
import { sourceTimeAt } from '../tracking/sourcePlace'
import { fillClip } from './fillClip'

/** Percent of the picture; smaller things were only touched. */
const LEAST = 0.5

/** Takes a thing out of a film: it is circled once, and gone in all pictures. */
export function FillTool({ isStill, ...props }: LongToolProps) {
  const worked = useWorkedClip('fill', props)
  const { work, hold } = useHeldWork(isStill ? worked : null, ({ toolMode }) => toolMode === 'fill')
  return work?.clip.type === 'video' ? (
    <FillSurface key={work.clip.id} {...props} {...work} hold={hold} />
  ) : null
}

const extent = (values: readonly number[]) => Math.max(...values) - Math.min(...values)

function FillSurface({ clip, space, canvas, time, scale, pan, hold }: HandToolProps & WorkedClip & Held) {
  const editor = useEditor()
  const { dispatch } = editor
  const frame = useRef<SVGSVGElement>(null)
  const points = useRef<Point[]>([])
  const [drawn, setDrawn] = useState<readonly Point[]>([])
  const [progress, setProgress] = useState<number | null>(null)
  const running = useRef<AbortController | null>(null)
  const stop = useRef(() => {})
  stop.current = () => {
    running.current?.abort()
    hold(false)
  }
  useEffect(() => () => stop.current(), [])
  const leave = () => {
    running.current?.abort()
    dispatch({ type: 'SET_TOOL_MODE', payload: { mode: 'select' } })
  }
  const placeAt = (event: PointerEvent) => pointFromMiddle(frame.current!, event, { canvas, scale })
  const drop = () => {
    points.current = []
    setDrawn([])
  }
  async function remove(outline: Point[]) {
    running.current = new AbortController()
    setProgress(0)
    hold(true)
    try {
      const { signal } = running.current
      const hole = { from: sourceTimeAt(clip, time), outline }
      await fillClip(editor, clip, hole, { signal, onProgress: setProgress })
      globalToast.success('Entfernt. Der Clip spielt jetzt eine Kopie ohne diese Stelle.')
      leave()
    } catch (error) {
      if (running.current.signal.aborted) return
      console.error('[ContentAwareFill] Failed:', error)
      globalToast.error(`Die Stelle konnte nicht entfernt werden: ${(error as Error).message}`)
      setProgress(null)
      hold(false)
      drop()
    }
  }
  function end() {
    const way = points.current
    points.current = []
    if (!way.length) return
    const outline = simplifyPolyline(way.map(space.toPicture), 0.15)
    if (
      outline.length < 3 ||
      Math.min(extent(outline.map(({ x }) => x)), extent(outline.map(({ y }) => y))) < LEAST
    )
      return drop()
    void remove(outline)
  }
  return (
    <HandSurface
      ref={frame}
      {...{ canvas, scale, pan }}
      testId="fill-tool"
      className={progress === null ? 'cursor-crosshair' : 'cursor-progress'}
      hint={
        progress === null
          ? 'Umfahre, was aus dem Film verschwinden soll'
          : `Wird entfernt… ${Math.round(progress)} %`
      }
      onLeave={leave}
      doneLabel="Abbrechen"
      onPointerDown={(event) => {
        if (event.button !== 0 || progress !== null) return
        event.currentTarget.setPointerCapture(event.pointerId)
        points.current = [placeAt(event)]
      }}
      onPointerMove={(event) => {
        if (!points.current.length) return
        points.current.push(placeAt(event))
        setDrawn([...points.current])
      }}
      onPointerUp={end}
      onPointerCancel={drop}
      controls={null}
    >
      <polygon
        points={drawn.map(({ x, y }) => `${x + canvas.width / 2},${y + canvas.height / 2}`).join(' ')}
        className="fill-accent/20 stroke-accent"
        strokeWidth={2 / scale}
        strokeDasharray={`${6 / scale} ${4 / scale}`}
      />
    </HandSurface>
  )
}
