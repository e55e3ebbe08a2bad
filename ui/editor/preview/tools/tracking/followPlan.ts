import { heldClips, piecesOf, piecesOfTake } from '@/common/editing'
import { clipAtTime, middleAt, positionAt } from '@/common/layout'
import { followingKeyframes, type PointTrack } from '@/common/motion'
import type { EditorState, Point, TimelineClip, TimelineTrack } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import { placeOfTrack, placeOnCanvas, type SceneAt, sourceTimeAt } from './sourcePlace'

interface Follow {
  target: ActiveClip
  /** The pieces of one take, in their order. */
  take: readonly ActiveClip[]
  track: PointTrack
  /** Of the target's middle from the point; it stays. */
  distance: Point
  sceneAt: SceneAt
  fps: number
}

const endOf = ({ start, duration }: Pick<ActiveClip, 'start' | 'duration'>) => start + duration

/** Seconds that may be cut out of a take between two pieces; a tracker finds the place again behind them. */
const MOST_LEFT_OUT = 1

function goesOn(first: ActiveClip, second: ActiveClip, fps: number) {
  if (first.mediaId !== second.mediaId || Math.abs(second.start - endOf(first)) > 0.5 / fps) return false
  const leftOut = sourceTimeAt(second, second.start) - sourceTimeAt(first, endOf(first) - 1 / fps)
  return Math.abs(leftOut) <= MOST_LEFT_OUT
}

/** A saved clip beside one that is shown, or as it is by now: only its medium and its place among others are known from that. */
const besideShown = (
  clip: TimelineClip,
  { layerKey, trackId, trackGauge, mediaItem }: ActiveClip,
): ActiveClip => ({ ...clip, layerKey, trackId, trackGauge, mediaItem }) as ActiveClip

/** A clip with those before and behind it that show the same take: a cut through it stops no movement. */
export function takeAround(source: ActiveClip, track: readonly TimelineClip[], fps: number): ActiveClip[] {
  const clips = track
    .map((clip) => (clip.id === source.id ? source : besideShown(clip, source)))
    .toSorted((a, b) => a.start - b.start)
  const at = clips.findIndex(({ id }) => id === source.id)
  if (at < 0) return [source]
  let [first, last] = [at, at]
  while (first > 0 && goesOn(clips[first - 1]!, clips[first]!, fps)) first--
  while (last < clips.length - 1 && goesOn(clips[last]!, clips[last + 1]!, fps)) last++
  return clips.slice(first, last + 1)
}

const sharedTime = (one: TimelineClip, other: TimelineClip) =>
  Math.min(endOf(one), endOf(other)) - Math.max(one.start, other.start)

/**
 * All pieces of a clip, each with the take that it follows and what was found in that, as they are after a search, in
 * which others could work on them.
 */
export function afterSearch<Track extends { start: number }>(
  state: Pick<EditorState, 'media' | 'tracks'>,
  target: ActiveClip,
  source: ActiveClip,
  fps: number,
  found: Track,
) {
  const { tracks } = state
  const pieces = piecesOf(tracks, target.id)
  if (pieces.length === 0 || piecesOf(tracks, source.id).length === 0)
    throw new Error('Einen der beiden Clips gibt es nicht mehr.')
  const held = heldClips(tracks)
  const open = pieces.filter(({ id }) => !held.has(id))
  if (open.length === 0) throw new Error('Der Clip ist inzwischen gesperrt.')
  const films = piecesOfTake(state, source)
  if (films.length === 0) throw new Error('Der Clip zeigt inzwischen etwas anderes.')
  const led = open.flatMap((piece) => {
    const below = films.filter(({ clip }) => sharedTime(clip, piece) > 0.99 / fps)
    if (below.length === 0) return []
    // Where more was taken out between them than a take may leave out, the search has seen both sides.
    const takes = below.flatMap(({ clip }) => {
      const home = tracks.find(({ clips }) => clips.includes(clip))!
      return takeAround(besideShown(clip, source), home.clips, fps)
    })
    const take = [...new Map(takes.map((clip) => [clip.id, clip])).values()]
    return {
      target: besideShown(piece, target),
      take: take.toSorted((a, b) => a.start - b.start),
      track: { ...found, start: found.start - below[0]!.later },
    }
  })
  if (led.length === 0) throw new Error('Die beiden Clips sind nicht zugleich zu sehen.')
  return led
}

/** The time that a clip and a take are both there. */
export const commonSpan = (clip: ActiveClip, take: readonly ActiveClip[]) => ({
  start: Math.max(clip.start, take[0]!.start),
  end: Math.min(endOf(clip), endOf(take.at(-1)!)),
})

export const pieceAt = (take: readonly ActiveClip[], time: number) =>
  take.findLast(({ start }) => start <= time + 1e-6) ?? take[0]!

/** A clip at a moment; its own animation goes on. */
const standing = (clip: ActiveClip, time: number) => ({ ...clipAtTime(clip, time), animation: undefined })

interface Chosen extends Pick<Follow, 'target' | 'sceneAt'> {
  source: ActiveClip
  time: number
  tracks: readonly TimelineTrack[]
}

/** How far a clip's middle lies from the place that it shall follow, when that was chosen but as both look by now. */
export function distanceFrom(track: PointTrack, { target, source, time, sceneAt, tracks }: Chosen): Point {
  const byNow = (clip: ActiveClip) => ({ ...clip, props: piecesOf(tracks, clip.id)[0]?.props ?? clip.props })
  const place = placeOnCanvas(byNow(source), time, placeOfTrack(track, sourceTimeAt(source, time)), sceneAt)
  const { x, y } = middleAt(standing(byNow(target), time), sceneAt(time))
  return { x: x - place.x, y: y - place.y }
}

/** Keyframes that lead a clip with a point of a film below it. */
export function followPlan({ target, take, track, distance, sceneAt, fps }: Follow) {
  const { start, end } = commonSpan(target, take)
  const [first, last] = [Math.ceil(start * fps - 0.001), Math.ceil(end * fps - 0.001) - 1]
  const way = Array.from({ length: Math.max(0, last - first + 1) }, (_, i) => {
    const moment = (first + i) / fps
    const piece = pieceAt(take, moment)
    const { x, y } = placeOnCanvas(piece, moment, placeOfTrack(track, sourceTimeAt(piece, moment)), sceneAt)
    const place = { x: x + distance.x, y: y + distance.y }
    return { time: moment - target.start, ...positionAt(standing(target, moment), sceneAt(moment), place) }
  })
  const stamp = Date.now().toString(36)
  const along = (axis: 'posX' | 'posY') =>
    followingKeyframes(
      way.map((step) => ({ time: step.time, value: step[axis] })),
      `${stamp}-${axis}`,
    )
  return { posX: along('posX'), posY: along('posY') }
}
