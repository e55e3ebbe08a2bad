/*
 * Lets a person click a place in a film, has the host search for it through the pictures, and
 * turns the result into keyframes for a clip or one of its masks. The editor's state decides
 * whether a clip must be picked first or the place can be clicked. The search runs asynchronously,
 * so its result is matched with the project as it stands afterwards, and the changes to all pieces
 * are applied together. An error that is no abort returns the tool to waiting for a click.
 */
import { useEffect, useState } from 'react'
import { actionWith, compositionWith, type EditorAction } from '@/common/editing'
import { withoutBox } from '@/common/layout'
import { type BezierMask, canvasOf, type Point } from '@/common/project'
import { formatTimecode } from '@/common/time'
import type { ActiveClip } from '@/common/timeline'
import { desktop } from '@/host/bridge'
import { currentProject } from '@/making/world/projects'
import { endTracking } from '@/ui/editor/commands'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { SmallButton } from '@/ui/shell/kit'
import { globalToast } from '@/ui/shell/toast'
import {
  HandSurface,
  type HandToolProps,
  type Held,
  type LongToolProps,
  useFaint,
  useHeldWork,
} from '../handwork/HandTool'
import { useSearch } from '../handwork/useSearch'
import { afterSearch, commonSpan, distanceFrom, followPlan, takeAround } from './followPlan'
import { maskPathAlong } from './maskPath'
import { PickSurface } from './PickSurface'
import { stretchFor, toldLost } from './search'
import { sourceAt, toldNoFilm } from './source'

/** Below this much likeness the place was lost on the way. */
const LOST = 0.5

/** Lets a clip follow a point of the film below it. */
export function TrackTool({ isStill, ...props }: LongToolProps) {
  const targetId = useEditorSelector((state) => (state.toolMode === 'track' ? state.trackTargetClipId : null))
  const picks = useEditorSelector(
    ({ toolMode, trackPhase }) => toolMode === 'track' && trackPhase === 'pickObject',
  )
  const maskId = useEditorSelector((state) => state.trackTargetMaskId)
  const clip = targetId ? props.clips.find(({ id }) => id === targetId) : undefined
  const mask = clip?.bezierMasks?.find(({ id }) => id === maskId)
  // A mask that was asked for but can't be found counts as gone. Without this check `mask` would
  // be undefined, and the click would move the whole clip instead.
  const isThere = clip && (mask || !maskId)
  const { work, hold } = useHeldWork(isStill && isThere ? { clip, mask } : null, (state) =>
    Boolean(state.toolMode === 'track' && state.trackTargetClipId),
  )
  if (picks) return isStill ? <PickSurface {...props} /> : null
  // The key gives another clip a fresh surface: no point is marked, and the cleanup of the old one
  // runs.
  return (
    work && <TrackSurface key={work.clip.id} {...props} target={work.clip} mask={work.mask} hold={hold} />
  )
}

function TrackSurface(props: HandToolProps & Held & { target: ActiveClip; mask?: BezierMask }) {
  const { target, mask, canvas, time, scale, pan, hold, sceneAt } = props
  const { dispatch, getState } = useEditor()
  const { begin } = useSearch({ hold })
  const [point, setPoint] = useState<Point | null>(null)
  const progress = useEditorSelector((state) => (state.isTracking ? state.trackingProgress : null))

  const leave = () => endTracking({ dispatch })
  useEffect(() => {
    // The state is asked for at cleanup, since values from a render could be out of date by then.
    // If tracking is already over, neither branch runs.
    return () => {
      const { isTracking, toolMode } = getState()
      // Its clip is gone, or another tool was taken.
      if (isTracking && toolMode === 'track') endTracking({ dispatch })
      else if (isTracking) dispatch({ type: 'CLEAR_TRACKING' })
    }
  }, [dispatch, getState])
  useFaint(target, !mask)

  async function follow(chosen: Point) {
    // A mask goes with the film of its own clip, so only that clip is offered. `sourceAt` ranks
    // the target behind other films and would otherwise choose one of those.
    const found = sourceAt(target, mask ? { ...props, clips: [target] } : props, chosen)
    if (!found) return toldNoFilm('An dieser Stelle', mask ? [] : props.clips)
    const { source, place } = found
    const project = compositionWith(currentProject.get()!, target.id)
    const { fps, tracks } = getState()
    const track = tracks.find(({ id }) => id === source.trackId)
    // A mask needs just its own clip. A clip may follow the film across cuts, so neighbours that
    // go on with the same take are searched too.
    const take = mask ? [source] : takeAround(source, track?.clips ?? [], fps)
    const signal = begin()
    hold(true)
    setPoint(chosen)
    dispatch({ type: 'SET_TRACKING_PROGRESS', payload: { isTracking: true, progress: 0 } })
    dispatch({ type: 'SET_TRACK_PHASE', payload: { phase: 'tracking' } })
    try {
      // The stretch is in seconds of the film, not of the timeline, and covers only what is seen
      // while the target is there too.
      const way = await desktop().motion.point(
        { ...stretchFor(target, take, source, time, fps), ...place },
        {
          signal,
          onProgress: (percent) =>
            dispatch({ type: 'SET_TRACKING_PROGRESS', payload: { progress: percent } }),
        },
      )
      // The project may have changed during the wait, so pieces, canvas and tracks come from
      // `project.state()` from here on. This throws if a clip is gone, if the target is locked, or
      // if the two no longer share any time.
      const pieces = afterSearch(project.state(), target, source, fps, way)
      const frame = canvasOf(project.state())
      const plan = { canvas: frame, sceneAt: (at: number) => ({ ...sceneAt(at), ...frame }), fps }
      // Measured once, at the second of the click, and used for all pieces. The clip thus keeps
      // its offset from the place across cuts instead of starting anew in each piece.
      const distance = distanceFrom(way, { ...plan, target, source, time, tracks: project.state().tracks })
      const actions = pieces.flatMap((piece): EditorAction[] => {
        const clipId = piece.target.id
        if (mask) {
          // The piece's present mask comes first, because its other keyframes are carried over
          // below and just the vertices are replaced.
          const own = piece.target.bezierMasks?.find(({ id }) => id === mask.id) ?? mask
          const since = { target, track: way }
          const vertices = maskPathAlong({ ...piece, ...plan, since, mask: own, time })
          const updates = { keyframes: { ...own.keyframes, vertices } }
          return [{ type: 'UPDATE_BEZIER_MASK', payload: { clipId, maskId: mask.id, updates } }]
        }
        const keyframeData = followPlan({ ...piece, ...plan, distance })
        const props = withoutBox(piece.target, piece.target.mediaItem, frame)
        return [
          { type: 'APPLY_TRACKING_DATA', payload: { targetClipId: clipId, keyframeData } },
          // A picture in the picture would leave its box on the way.
          ...('clipRect' in props ? [actionWith('UPDATE_CLIP_PROPS', { clipId, props })] : []),
        ]
      })
      // Must come before `apply`: it throws when more than 5 % of the places fall below `LOST` and
      // fewer than two reach it, and then the project is still unchanged.
      const isLost = toldLost('Die Stelle', way.places, LOST)
      project.apply(actions)
      const last = pieces.at(-1)!
      const until = commonSpan(last.target, last.take).end
      // A gap of up to one and a half pictures counts as rounding. At 30 fps that is 0.05 s: for a
      // clip that ends at 10 s, a film that ends at 9.9 s is reported as cut, one that ends at
      // 9.97 s is not.
      const isCut = until < last.target.start + last.target.duration - 1.5 / fps
      if (!isLost)
        globalToast.success(
          isCut
            ? `Der Clip folgt der Stelle bis ${formatTimecode(until, fps)}: Dort endet die Aufnahme unter ihm.`
            : `${mask ? 'Die Maske' : 'Der Clip'} folgt jetzt dieser Stelle.`,
        )
      leave()
    } catch (error) {
      // An aborted search leaves the state alone, since resetting it here could overwrite what has
      // begun in the meantime.
      if (signal.aborted) return
      console.warn('[Tracking] Auto forward tracking failed:', error)
      globalToast.error(`Die Bewegung konnte nicht verfolgt werden: ${(error as Error).message}`)
      // With `isTracking` false, `progress` becomes null again, which lets the surface accept the
      // next press.
      dispatch({ type: 'SET_TRACKING_PROGRESS', payload: { isTracking: false } })
      dispatch({ type: 'SET_TRACK_PHASE', payload: { phase: 'pickPoint' } })
      hold(false)
      setPoint(null)
    }
  }
  // Empty names fall through to the next one as well, so the hint never shows empty quotes.
  const title = mask?.name || target.title || target.name || 'Clip'
  return (
    <HandSurface
      {...{ canvas, scale, pan }}
      testId="track-tool"
      className={progress === null ? 'cursor-crosshair' : 'cursor-progress'}
      hint={
        progress === null
          ? `Klicke auf die Stelle, der „${title}“ folgen soll`
          : `Stelle wird verfolgt… ${Math.round(progress)} %`
      }
      onLeave={leave}
      doneLabel="Abbrechen"
      onPress={(at) => progress === null && void follow(at)}
      controls={
        progress === null &&
        !mask && (
          <SmallButton
            variant="ghost"
            onClick={() => dispatch({ type: 'SET_TRACK_PHASE', payload: { phase: 'pickObject' } })}
          >
            Anderer Clip
          </SmallButton>
        )
      }
    >
      {point && (
        <g
          transform={`translate(${point.x} ${point.y}) scale(${1 / scale})`}
          className="fill-none stroke-accent"
          strokeWidth={2}
        >
          <rect x={-14} y={-14} width={28} height={28} />
          <path d="M-5 0H5M0 -5V5" />
        </g>
      )}
    </HandSurface>
  )
}
