import { useRef } from 'react'
import { simplifyPolyline } from '@/common/editing'
import type { Point } from '@/common/project'
import { useEditor } from '@/ui/editor/state'
import { globalToast } from '@/ui/shell/toast'
import { listOf, pointFromMiddle } from '../CanvasDrawing'
import {
  HandSurface,
  type HandToolProps,
  type Held,
  type LongToolProps,
  useHeldWork,
  useWorkedClip,
  type WorkedClip,
} from '../handwork/HandTool'
import { useSearch } from '../handwork/useSearch'
import { useStroke } from '../handwork/useStroke'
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
  const { progress, run, stop } = useSearch({ hold })
  const stroke = useStroke((event) => pointFromMiddle(frame.current!, event, { canvas, scale }))
  const leave = () => {
    stop()
    dispatch({ type: 'SET_TOOL_MODE', payload: { mode: 'select' } })
  }
  async function remove(outline: Point[]) {
    const hole = { from: sourceTimeAt(clip, time), outline }
    const isOpen = await run(
      'ContentAwareFill',
      'Die Stelle konnte nicht entfernt werden',
      async (watching) => {
        await fillClip(editor, clip, hole, watching)
        globalToast.success('Entfernt. Der Clip spielt jetzt eine Kopie ohne diese Stelle.')
        leave()
      },
    )
    if (isOpen) stroke.drop()
  }
  function end() {
    const way = stroke.end()
    if (!way.length) return
    const outline = simplifyPolyline(way.map(space.toPicture), 0.15)
    const sides = [outline.map(({ x }) => x), outline.map(({ y }) => y)].map(extent)
    if (outline.length < 3 || Math.min(...sides) < LEAST) return stroke.drop()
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
        if (event.button === 0 && progress === null) stroke.begin(event)
      }}
      onPointerMove={stroke.follow}
      onPointerUp={end}
      onPointerCancel={stroke.drop}
    >
      <polygon
        points={listOf(stroke.drawn, canvas)}
        className="fill-accent/20 stroke-accent"
        strokeWidth={2 / scale}
        strokeDasharray={`${6 / scale} ${4 / scale}`}
      />
    </HandSurface>
  )
}
