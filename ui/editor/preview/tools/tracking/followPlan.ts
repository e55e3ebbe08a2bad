import { heldClips, piecesOfTake } from '@/common/editing'
import { clipAtTime, middleAt, positionAt } from '@/common/layout'
import { followingKeyframes, type PointTrack } from '@/common/motion'
import { findClip, type Point, type TimelineClip, type TimelineTrack } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import { placeOfTrack, placeOnCanvas, type SceneAt, sourceTimeAt } from './sourcePlace'

interface Follow {
  target: ActiveClip
  /** The pieces of one take, in their order. */
  take: readonly ActiveClip[]
  track: PointTrack
  /** Timeline seconds at which the point was chosen; there the target stays where it is. */
  time: number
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

/**
 * A clip, the take that it follows and what was found in that, as they are after a search, in which others could work
 * on them.
 */
export function afterSearch<Track extends { start: number }>(
  tracks: readonly TimelineTrack[],
  target: ActiveClip,
  source: ActiveClip,
  fps: number,
  found: Track,
) {
  const now = (clip: ActiveClip): ActiveClip | undefined => {
    const is = findClip(tracks, clip.id)?.clip
    return is && besideShown(is, clip)
  }
  const [clip, film] = [now(target), now(source)]
  if (!clip || !film) throw new Error('Einen der beiden Clips gibt es nicht mehr.')
  if (heldClips(tracks).has(clip.id)) throw new Error('Der Clip ist inzwischen gesperrt.')
  const [same] = piecesOfTake(tracks, source)
  if (!same) throw new Error('Der Clip zeigt inzwischen etwas anderes.')
  const home = tracks.find(({ clips }) => clips.some(({ id }) => id === film.id))
  return {
    target: clip,
    take: takeAround(film, home!.clips, fps),
    track: { ...found, start: found.start - same.later },
  }
}

/** The time that a clip and a take are both there. */
export const commonSpan = (clip: ActiveClip, take: readonly ActiveClip[]) => ({
  start: Math.max(clip.start, take[0]!.start),
  end: Math.min(endOf(clip), endOf(take.at(-1)!)),
})

export const pieceAt = (take: readonly ActiveClip[], time: number) =>
  take.findLast(({ start }) => start <= time + 1e-6) ?? take[0]!

/** Keyframes that lead a clip with a point of a film below it. */
export function followPlan({ target, take, track, time, sceneAt, fps }: Follow) {
  const seenAt = (moment: number): Point => {
    const piece = pieceAt(take, moment)
    return placeOnCanvas(piece, moment, placeOfTrack(track, sourceTimeAt(piece, moment)), sceneAt)
  }
  // Its own animation goes on.
  const targetAt = (moment: number) => ({ ...clipAtTime(target, moment), animation: undefined })
  const [chosen, stood] = [seenAt(time), middleAt(targetAt(time), sceneAt(time))]
  const { start, end } = commonSpan(target, take)
  const [first, last] = [Math.ceil(start * fps - 0.001), Math.ceil(end * fps - 0.001) - 1]
  const way = Array.from({ length: Math.max(0, last - first + 1) }, (_, i) => {
    const moment = (first + i) / fps
    const { x, y } = seenAt(moment)
    const place = { x: stood.x + x - chosen.x, y: stood.y + y - chosen.y }
    return { time: moment - target.start, ...positionAt(targetAt(moment), sceneAt(moment), place) }
  })
  const stamp = Date.now().toString(36)
  const along = (axis: 'posX' | 'posY') =>
    followingKeyframes(
      way.map((step) => ({ time: step.time, value: step[axis] })),
      `${stamp}-${axis}`,
    )
  return { posX: along('posX'), posY: along('posY') }
}
