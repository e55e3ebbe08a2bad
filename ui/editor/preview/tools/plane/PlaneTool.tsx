import { type PointerEvent, useEffect, useRef, useState } from 'react'
import { compositionWith } from '@/common/editing'
import { cornersOf } from '@/common/motion'
import type { Point } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import { desktop } from '@/host/bridge'
import { currentProject } from '@/making/world/projects'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { middleOf } from '@/ui/render/geometry'
import { SmallButton } from '@/ui/shell/kit'
import { globalToast } from '@/ui/shell/toast'
import { usePreviewScope } from '../../panel/previewScope'
import { drawnBoxOf } from '../boxes'
import { listOf, pointFromMiddle } from '../CanvasDrawing'
import {
  HandSurface,
  type HandToolProps,
  type Held,
  type LongToolProps,
  useHeldWork,
} from '../handwork/HandTool'
import { useSearch } from '../handwork/useSearch'
import { afterSearch, takeAround } from '../tracking/followPlan'
import { stretchFor, toldLost } from '../tracking/search'
import { sourceAt, toldNoFilm } from '../tracking/source'
import { pictureSpace } from '../tracking/sourcePlace'
import { pinPlan } from './pinPlan'

const NAMES = ['Oben links', 'Oben rechts', 'Unten rechts', 'Unten links']
/** Screen pixels around a corner that take it. */
const NEAR = 22
/** Below this much of a surface it was lost on the way. */
const LOST = 0.4

/** Pins a clip onto a flat thing in the film below it: a wall, a screen, a sign. */
export function PlaneTool({ isStill, ...props }: LongToolProps) {
  const clipId = useEditorSelector((state) => (state.planarTrackingActive ? state.selectedClipId : null))
  const clip = clipId ? props.clips.find(({ id }) => id === clipId) : undefined
  const { work, hold } = useHeldWork(isStill && clip && !clip.locked ? { clip } : null, (state) =>
    Boolean(state.planarTrackingActive),
  )
  return work && <PlaneSurface key={work.clip.id} {...props} target={work.clip} hold={hold} />
}

function PlaneSurface(props: HandToolProps & Held & { target: ActiveClip }) {
  const { target, canvas, time, scale, pan, hold, sceneAt } = props
  const { dispatch, getState } = useEditor()
  const { elements } = usePreviewScope()
  const frame = useRef<SVGSVGElement>(null)
  const { progress, run, stop } = useSearch({ hold })
  const [corners, setCorners] = useState<readonly Point[]>(() =>
    cornersOf({ width: 0.4 * canvas.width, height: 0.4 * canvas.height }),
  )
  const held = useRef(-1)
  const leave = () => {
    stop()
    dispatch({ type: 'SET_PLANAR_TRACKING_ACTIVE', payload: false })
  }
  // The surface below has to be seen.
  useEffect(() => {
    const layer = elements.layerWrappers.get(target.layerKey)
    const faint = layer?.animate({ opacity: 0.25 }, { duration: 200, fill: 'forwards' })
    return () => faint?.cancel()
  }, [elements, target.layerKey])

  const placeAt = (event: PointerEvent) => pointFromMiddle(frame.current!, event, { canvas, scale })
  function press(event: PointerEvent) {
    if (event.button !== 0 || progress !== null) return
    const at = placeAt(event)
    const away = corners.map(({ x, y }) => Math.hypot(x - at.x, y - at.y))
    const nearest = away.indexOf(Math.min(...away))
    if (away[nearest]! * scale > NEAR) return
    held.current = nearest
    event.currentTarget.setPointerCapture(event.pointerId)
  }
  function move(event: PointerEvent) {
    if (held.current >= 0) setCorners(corners.with(held.current, placeAt(event)))
  }
  const end = () => {
    held.current = -1
  }

  async function follow() {
    const source = sourceAt(target, props, middleOf(corners))?.source
    const space = source && pictureSpace(source, time, sceneAt)
    if (!source || !space) return toldNoFilm('Unter dieser Fläche', props.clips)
    const project = compositionWith(currentProject.get()!, target.id)
    const { fps, tracks } = getState()
    const take = takeAround(source, tracks.find(({ id }) => id === source.trackId)?.clips ?? [], fps)
    const box = drawnBoxOf(target, elements)
    const size = box ? { width: box.width, height: box.height } : canvas
    await run('PlanarTracking', 'Die Fläche konnte nicht verfolgt werden', async (watching) => {
      const track = await desktop().motion.plane(
        { ...stretchFor(target, take, source, time, fps), corners: corners.map(space.toPicture) },
        watching,
      )
      const now = afterSearch(project.state().tracks, target, source, fps, track)
      project.apply(pinPlan({ ...now, canvas, sceneAt, fps, size }), { label: 'Auf Fläche heften' })
      if (!toldLost('Die Fläche', track.places, LOST))
        globalToast.success('Der Clip liegt jetzt auf dieser Fläche.')
      leave()
    })
  }

  const unit = 1 / scale
  const drawn = corners.map(({ x, y }) => ({ x: x + canvas.width / 2, y: y + canvas.height / 2 }))
  return (
    <HandSurface
      ref={frame}
      {...{ canvas, scale, pan }}
      testId="plane-tool"
      className={progress === null ? 'cursor-move' : 'cursor-progress'}
      hint={
        progress === null
          ? 'Zieh die vier Ecken auf eine Fläche im Film'
          : `Fläche wird verfolgt… ${Math.round(progress)} %`
      }
      onLeave={leave}
      doneLabel="Abbrechen"
      onPointerDown={press}
      onPointerMove={move}
      onPointerUp={end}
      onPointerCancel={end}
      controls={
        <SmallButton variant="primary" disabled={progress !== null} onClick={() => void follow()}>
          Clip darauf heften
        </SmallButton>
      }
    >
      <polygon points={listOf(drawn)} className="fill-accent/15 stroke-accent" strokeWidth={1.5 * unit} />
      {drawn.map(({ x, y }, i) => (
        <circle
          key={NAMES[i]}
          data-corner={NAMES[i]}
          cx={x}
          cy={y}
          r={7 * unit}
          className="fill-surface stroke-accent"
          strokeWidth={2 * unit}
        />
      ))}
    </HandSurface>
  )
}
