/*
 * Cuts a painted thing out of a clip with a mask that follows it through the film. Each finished
 * stroke starts a short search in the current picture, whose outline is shown as a preview. Only
 * once there is an outline can the same strokes be sent through all pictures of the clip, and the
 * result becomes one mask for each piece. Strokes are kept in the picture's coordinates and belong
 * to the moment of the source at which they were painted, so moving to another moment drops them.
 */
import { useEffect, useRef, useState } from 'react'
import { compositionWith } from '@/common/editing'
import type { PaintedThing, ThingTrack } from '@/common/motion'
import { canvasOf, type Point } from '@/common/project'
import { desktop } from '@/host/bridge'
import { currentProject } from '@/making/world/projects'
import { useEditor } from '@/ui/editor/state'
import { SegmentedControl, SmallButton } from '@/ui/shell/kit'
import { globalToast } from '@/ui/shell/toast'
import { listOf } from '../CanvasDrawing'
import {
  HandSurface,
  type HeldFilm,
  iconOptions,
  type LongToolProps,
  useHeldFilm,
} from '../handwork/HandTool'
import { useSearch } from '../handwork/useSearch'
import { useStroke } from '../handwork/useStroke'
import { afterSearch } from '../tracking/followPlan'
import { toldLost } from '../tracking/search'
import { pathOf } from '../tracking/source'
import { sourceTimeAt } from '../tracking/sourcePlace'
import { isUndoing } from '../useToolKeys'
import { maskOf, momentsOf } from './maskOf'

type Side = 'inside' | 'outside'

const SIDES = [
  { value: 'inside', icon: 'add', title: 'Gehört dazu' },
  { value: 'outside', icon: 'remove', title: 'Gehört nicht dazu (Alt)' },
] as const

/** Half the width of the brush, in percent of the picture's width. */
const REACH = 1

/** Cuts out what is painted over: once, and in all pictures of the clip. */
export function RotoTool(props: LongToolProps) {
  const film = useHeldFilm('roto', props)
  return film && <RotoSurface key={film.clip.id} {...props} {...film} />
}

/**
 * The points are in the picture's coordinates, not the canvas's; wayOf brings them back for
 * drawing.
 */
interface Stroke {
  side: Side
  points: Point[]
}

/**
 * Every stroke stays a list of its own, so two separate strokes are not joined by a line. The
 * order between inside and outside strokes is not passed on.
 */
const thingOf = (strokes: readonly Stroke[]): PaintedThing => {
  const of = (wanted: Side) => strokes.flatMap(({ side, points }) => (side === wanted ? [points] : []))
  return { inside: of('inside'), outside: of('outside'), reach: REACH }
}

function RotoSurface({ clip, space, canvas, time, scale, pan, hold }: HeldFilm) {
  const { dispatch, getState } = useEditor()
  const { begin, stop } = useSearch({ hold })
  const stroke = useStroke()
  const [side, setSide] = useState<Side>('inside')
  // Set at the press, so that a stroke keeps its side to the end, whatever the switch or the Alt
  // key does meanwhile.
  const [drawnSide, setDrawnSide] = useState<Side>('inside')
  const [painted, setPainted] = useState<readonly Stroke[]>([])
  const [outline, setOutline] = useState<Point[] | null>(null)
  // Null is idle, 'looks' is the search for the preview, and a number is the percentage of the
  // cutting.
  const [work, setWork] = useState<'looks' | number | null>(null)
  const from = sourceTimeAt(clip, time)

  const isCutting = typeof work === 'number'
  const paintedAt = useRef(from)
  // Strokes mean the picture that they were painted on. What is being cut out by then goes on.
  useEffect(() => {
    // While cutting, paintedAt stays as it was. When the cutting ends, the effect runs again
    // through isCutting and clears the strokes then if the moment has changed.
    if (isCutting || paintedAt.current === from) return
    paintedAt.current = from
    stop()
    setPainted([])
    setOutline(null)
    setWork(null)
  }, [from, isCutting, stop])
  /** The thing in the pictures that lie between two times of the source. */
  async function find(
    painted: PaintedThing,
    [start, end]: [number, number],
    onProgress: (percent: number) => void,
  ): Promise<ThingTrack | null> {
    const signal = begin()
    try {
      return await desktop().motion.cutOut(
        { path: pathOf(clip), start, end, from, ...painted },
        { signal, onProgress },
      )
    } catch (error) {
      // A search that was stopped on purpose also ends here; it gives null without a message,
      // while a real failure is reported first.
      if (!signal.aborted) fail(error)
      return null
    }
  }
  function fail(error: unknown) {
    console.warn('[RotoBrush] Failed:', error)
    globalToast.error(`Es konnte nichts ausgeschnitten werden: ${(error as Error).message}`)
    setWork(null)
    hold(false)
  }
  // Length of one picture in seconds; a missing or zero rate counts as 30.
  const picture = 1 / (clip.mediaItem?.fps || 30)

  async function look(strokes: readonly Stroke[]) {
    // Ends the search for the earlier strokes first, so that its outline does not replace the one
    // for these.
    stop()
    setPainted(strokes)
    const thing = thingOf(strokes)
    setWork(thing.inside.length ? 'looks' : null)
    // With nothing painted inside there is nothing to look for, for instance after the only such
    // stroke was undone.
    if (!thing.inside.length) return setOutline(null)
    // Half a picture keeps the range short: 0.02 seconds at 25 pictures per second.
    const found = await find(thing, [from, from + picture / 2], () => {})
    // Work is left alone here: either fail has reset it, or whatever stopped this search has taken
    // it over.
    if (!found) return
    setOutline(found.places[0]!.outline)
    setWork(null)
  }

  async function cutOut() {
    const project = compositionWith(currentProject.get()!, clip.id)
    const { fps } = getState()
    const times = momentsOf(clip, fps).map((moment) => sourceTimeAt(clip, moment))
    setWork(0)
    hold(true)
    // Smallest and largest instead of first and last, so the range holds even if the source times
    // do not rise along the clip. The half picture at the end takes in the last one.
    const range: [number, number] = [Math.min(...times), Math.max(...times) + picture / 2]
    // Progress goes straight into work, which keeps isCutting true and feeds the hint.
    const track = await find(thingOf(painted), range, setWork)
    if (!track) return
    try {
      // The clip is target and source at once, since the thing is cut out of its own film.
      const pieces = afterSearch(project.state(), clip, clip, fps, track)
      const isLost = toldLost('Es', track.places, 1, 'die Maske')
      const frame = canvasOf(project.state())
      project.apply(
        pieces.map(({ target, track }) => ({
          type: 'SET_ROTO_MASK',
          payload: { clipId: target.id, mask: maskOf(target, { time, track, canvas: frame, fps }) },
        })),
      )
      if (!isLost)
        globalToast.success(
          'Ausgeschnitten. Die Maske liegt rechts unter „Video“ › „Frame“ › „Gezeichnete Masken“.',
        )
      // Reached only when the masks were applied; after an error the tool stays open with its
      // strokes.
      dispatch({ type: 'SET_TOOL_MODE', payload: { mode: 'select' } })
    } catch (error) {
      fail(error)
    }
  }
  const wayOf = (points: readonly Point[]) => listOf(points.map(space.toCanvas))

  // What was painted stays to be seen until its outline is known.
  const strokes = [
    ...(work === 'looks' ? painted : []),
    ...(stroke.drawn.length ? [{ side: drawnSide, points: stroke.drawn }] : []),
  ]
  // Cutting is asked for first because work starts at 0, which would count as idle in the plain
  // check after it.
  const hint = isCutting
    ? `Wird ausgeschnitten… ${Math.round(work)} %`
    : work
      ? 'Wird erkannt…'
      : outline
        ? 'Fehlt etwas? Male weiter. Was nicht dazugehört, nimmst du mit Alt weg.'
        : 'Male über das, was ausgeschnitten werden soll'
  // A tap leaves a single point, which is drawn as a line between two equal points so that the
  // round caps show a dot.
  return (
    <HandSurface
      {...{ canvas, scale, pan }}
      testId="roto-tool"
      className={isCutting ? 'cursor-progress' : 'cursor-crosshair'}
      hint={hint}
      doneLabel="Abbrechen"
      onKey={(event) => {
        // Undoing takes back the last stroke and looks again with the rest. During the cutting the
        // key is not taken, as the strokes are already in use.
        const isMeant = !isCutting && isUndoing(event, painted)
        if (isMeant) void look(painted.slice(0, -1))
        return isMeant
      }}
      onPress={(at, { altKey }) => {
        if (isCutting) return
        // Alt turns just this one stroke to the outside; the side chosen in the controls stays.
        setDrawnSide(altKey ? 'outside' : side)
        stroke.begin(space.toPicture(at))
      }}
      onMove={(at) => stroke.follow(space.toPicture(at))}
      onPointerUp={() => {
        const points = stroke.end()
        // The live line goes once its points are taken; from then on the stroke is drawn from
        // painted while the search looks.
        stroke.drop()
        // A release without points adds no stroke and starts no search.
        if (points.length) void look([...painted, { side: drawnSide, points }])
      }}
      onPointerCancel={stroke.drop}
      controls={
        <>
          <SegmentedControl ariaLabel="Pinsel" value={side} options={iconOptions(SIDES)} onChange={setSide} />
          <SmallButton variant="primary" disabled={!outline || work !== null} onClick={() => void cutOut()}>
            Ausschneiden
          </SmallButton>
        </>
      }
    >
      {outline && paintedAt.current === from && (
        <polygon
          points={wayOf(outline)}
          className="fill-accent/25 stroke-accent"
          strokeWidth={2 / scale}
          strokeLinejoin="round"
        />
      )}
      {strokes.map(({ side, points }, i) => (
        <polyline
          key={i}
          points={wayOf(points.length > 1 ? points : [points[0]!, points[0]!])}
          className={side === 'inside' ? 'fill-none stroke-accent' : 'fill-none stroke-error'}
          strokeOpacity={0.7}
          strokeWidth={(2 * REACH * space.width) / 100}
          strokeLinecap="round"
          strokeLinejoin="round"
        />
      ))}
    </HandSurface>
  )
}
