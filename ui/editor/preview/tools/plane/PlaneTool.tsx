/*
 * Lets the user lay four corners on a flat surface in the film and then pins the chosen clip to
 * it. The corners live in canvas pixels and are turned into the picture's own coordinates for the
 * search. What the search finds is split into pieces of the clip, each piece gets its plan of
 * actions, and all of them are applied in one go before the tool closes. While a search runs, no
 * corner can be taken.
 */
import { useRef } from 'react'
import { compositionWith } from '@/common/editing'
import { cornersOf } from '@/common/motion'
import { canvasOf, type EditorState, type Point } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import { desktop } from '@/host/bridge'
import { currentProject } from '@/making/world/projects'
import { useEditor } from '@/ui/editor/state'
import { middleOf } from '@/ui/render/geometry'
import { SmallButton } from '@/ui/shell/kit'
import { useKept } from '@/ui/shell/store'
import { globalToast } from '@/ui/shell/toast'
import { usePreviewScope } from '../../panel/previewScope'
import { drawnBoxOf } from '../boxes'
import { listOf } from '../CanvasDrawing'
import {
  HandSurface,
  type HandToolProps,
  type Held,
  type LongToolProps,
  useChosenClip,
  useFaint,
  useHeldWork,
} from '../handwork/HandTool'
import { useSearch } from '../handwork/useSearch'
import { afterSearch, takeAround } from '../tracking/followPlan'
import { stretchFor, toldLost } from '../tracking/search'
import { sourceAt, toldNoFilm } from '../tracking/source'
import { pictureSpace } from '../tracking/sourcePlace'
import { pinPlan } from './pinPlan'

/**
 * In the order of the corners, clockwise from the top left; the index ties a name to its corner.
 */
const NAMES = ['Oben links', 'Oben rechts', 'Unten rechts', 'Unten links']
/** Screen pixels around a corner that take it. */
const NEAR = 22
/** Below this much of a surface it was lost on the way. */
const LOST = 0.4

/** Pins a clip onto a flat thing in the film below it: a wall, a screen, a sign. */
export function PlaneTool({ isStill, ...props }: LongToolProps) {
  const isInHand = (state: EditorState) => Boolean(state.planarTrackingActive)
  const clip = useChosenClip(props.clips, isInHand)
  const { work, hold } = useHeldWork(isStill && clip ? { clip } : null, isInHand)
  // The key gives another clip a fresh surface, so nothing held for the one before is carried
  // over.
  return work && <PlaneSurface key={work.clip.id} {...props} target={work.clip} hold={hold} />
}

function PlaneSurface(props: HandToolProps & Held & { target: ActiveClip }) {
  const { target, canvas, time, scale, pan, hold, sceneAt } = props
  const { dispatch, getState } = useEditor()
  const { elements } = usePreviewScope()
  const { progress, run } = useSearch({ hold })
  // Kept per clip and canvas width, so a canvas of another width starts with new corners. On 1920
  // × 1080 they begin as a rectangle of 768 × 432.
  const [corners, setCorners] = useKept<readonly Point[]>(`plane ${target.id} ${canvas.width}`, () =>
    cornersOf({ width: 0.4 * canvas.width, height: 0.4 * canvas.height }),
  )
  // Corner is -1 while none is held. From is where the hand pressed, was is where the corner stood
  // then; the difference keeps the corner from jumping to the hand.
  const held = useRef({ corner: -1, from: corners[0]!, was: corners[0]! })
  const leave = () => dispatch({ type: 'SET_PLANAR_TRACKING_ACTIVE', payload: false })
  useFaint(target)

  function press(at: Point) {
    if (progress !== null) return
    const away = corners.map(({ x, y }) => Math.hypot(x - at.x, y - at.y))
    const nearest = away.indexOf(Math.min(...away))
    // The distance is in canvas pixels and NEAR in screen pixels. At a scale of 0.5, a corner 40
    // canvas pixels away counts as 20 and is taken, one at 50 counts as 25 and is not.
    held.current = { corner: away[nearest]! * scale <= NEAR ? nearest : -1, from: at, was: corners[nearest]! }
  }
  function move({ x, y }: Point) {
    const { corner, from, was } = held.current
    // The corner before it may have moved since the last drawing.
    if (corner >= 0) setCorners((now) => now.with(corner, { x: was.x + x - from.x, y: was.y + y - from.y }))
  }
  const end = () => {
    held.current.corner = -1
  }

  // Finds the film under the middle of the corners, follows the surface through it and pins the
  // clip there. Without such a film it says so and starts no search.
  async function follow() {
    const source = sourceAt(target, props, middleOf(corners))?.source
    const space = source && pictureSpace(source, time, sceneAt)
    if (!source || !space) return toldNoFilm('Unter dieser Fläche', props.clips)
    const project = compositionWith(currentProject.get()!, target.id)
    const { fps, tracks } = getState()
    const take = takeAround(source, tracks.find(({ id }) => id === source.trackId)?.clips ?? [], fps)
    // A clip that has no drawn box counts as large as the canvas.
    const { width, height } = drawnBoxOf(target, elements) ?? canvas
    await run('PlanarTracking', 'Die Fläche konnte nicht verfolgt werden', async (watching) => {
      const track = await desktop().motion.plane(
        { ...stretchFor(target, take, source, time, fps), corners: corners.map(space.toPicture) },
        watching,
      )
      // The state is asked for again after the wait, since the project may have changed while the
      // search ran.
      const pieces = afterSearch(project.state(), target, source, fps, track)
      const frame = canvasOf(project.state())
      // The frame is spread last, so the width and height of the project's canvas replace those
      // that the scene brings.
      const plan = { sceneAt: (at: number) => ({ ...sceneAt(at), ...frame }), fps, size: { width, height } }
      const actions = pieces.flatMap((piece) => pinPlan({ ...piece, ...plan }))
      // A lost surface only holds back the message of success; the plan is applied either way.
      const isLost = toldLost('Die Fläche', track.places, LOST)
      project.apply(actions, { label: 'Auf Fläche heften' })
      if (!isLost) globalToast.success('Der Clip liegt jetzt auf dieser Fläche.')
      leave()
    })
  }

  // One screen pixel in canvas units. At a scale of 0.5 it is 2, so a corner of 7 units has a
  // radius of 14 on the canvas and still 7 on the screen.
  const unit = 1 / scale
  return (
    <HandSurface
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
      onPress={press}
      onMove={move}
      onPointerUp={end}
      onPointerCancel={() => {
        // Moving to the point of the press makes the way zero and puts the corner back where it
        // was. It has to come before end, which lets go of the corner.
        move(held.current.from)
        end()
      }}
      controls={
        <SmallButton variant="primary" disabled={progress !== null} onClick={() => void follow()}>
          Clip darauf heften
        </SmallButton>
      }
    >
      <polygon points={listOf(corners)} className="fill-accent/15 stroke-accent" strokeWidth={1.5 * unit} />
      {corners.map(({ x, y }, i) => (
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
