import { sampleKeyframesLinear } from '@/common/keyframes'
import {
  type EditorState,
  isMainTrack,
  isPieceOf,
  isSameTime,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { mapTracks } from '../ops/find'
import { type Leader, leaderOf } from './film/leaders'
import { evenRuns } from './film/pieces'

/** At a cut the curve can jump. */
const ROUNDING = 1e-6
/** Both ends of a jump have the same time, or they would change places. */
const tidy = (time: number) => Math.round(time / ROUNDING) * ROUNDING

type Film = Pick<EditorState, 'tracks'>
type Point = { time: number; value: number }

type Stretches = Leader['left']

/** What an edit has left of the clips of a track, in their order of now. */
export function stretchesOf(
  { clips }: Pick<TimelineTrack, 'clips'>,
  { clips: after }: TimelineTrack,
): Stretches {
  const { runs, changed } = evenRuns(clips, after)
  const known = new Set(clips.map(({ id }) => id))
  const partsOf = ({ id, isFreezeFrame }: TimelineClip) => {
    const same = after.find((one) => one.id === id)
    if (same) return [same]
    // While a clip stands still, nothing of it goes on.
    const isPart = (one: TimelineClip) => isPieceOf(one.id, id) && one.isFreezeFrame === isFreezeFrame
    return after.filter((one) => !known.has(one.id) && isPart(one))
  }
  return [...runs, ...[...changed].map((clip) => leaderOf(clip, partsOf(clip)))]
    .flatMap(({ left }) => left)
    .filter(({ from, to }) => to > from)
    .toSorted((a, b) => a.place(a.from) - b.place(b.from))
}

/** Without points on the way between their neighbours. */
function needed(points: readonly Point[], isDrawn: (point: Point) => boolean): Point[] {
  const kept: Point[] = []
  points.forEach((point, i) => {
    const beside = [...kept.slice(-1), ...points.slice(i + 1, i + 2)]
    const isOnWay =
      !isDrawn(point) &&
      beside.length > 0 &&
      Math.abs(sampleKeyframesLinear(beside, point.time) - point.value) < 1e-6 &&
      !(beside.length === 2 && beside[0]!.time === beside[1]!.time && beside[0]!.value !== beside[1]!.value)
    if (!isOnWay) kept.push(point)
  })
  return kept
}

/** A curve that is as high at each moment of the clips as it was there before. */
function curveAlong(points: readonly Point[], stretches: Stretches): Point[] {
  const drawn = new Set<Point>()
  const [head, tail] = [
    Math.min(...stretches.map(({ from }) => from)),
    Math.max(...stretches.map(({ to }) => to)),
  ]
  const along = stretches.flatMap(({ from, to, place }) => {
    const edge = (time: number, at: number): Point => ({
      time: at,
      value: sampleKeyframesLinear(points, time),
    })
    // What lies before the first clip and behind the last one goes with these.
    const [isFirst, isLast] = [from === head, to === tail]
    const own = points
      .filter(({ time }) => (isFirst || time > from + ROUNDING) && (isLast || time < to - ROUNDING))
      .map((point) => {
        const beside = Math.min(Math.max(point.time, from), to)
        return { ...point, time: tidy(place(beside) + point.time - beside) }
      })
    for (const point of own) drawn.add(point)
    return [edge(from + ROUNDING, place(from)), ...own, edge(to - ROUNDING, place(to))].toSorted(
      (a, b) => a.time - b.time,
    )
  })
  const first = along.findIndex(({ time }) => time >= 0)
  const whole =
    first > 0 ? [{ time: 0, value: sampleKeyframesLinear(along, 0) }, ...along.slice(first)] : along
  return needed(whole, (point) => drawn.has(point))
}

/** A volume that was drawn on a track goes with its clips; on the main sound track with those of the film. */
export const volumeLeader = ({ tracks }: Film, { id, isMainAudioTrack }: TimelineTrack) =>
  tracks.find((track) => (isMainAudioTrack ? isMainTrack(track) : track.id === id))

export const volumesAlong = <State extends Film>(before: Film, after: State): State =>
  mapTracks(after, (track) => {
    const drawn = track.automationKeyframes
    if (!drawn || !Object.values(drawn).some((points) => points.length > 0)) return track
    if (before.tracks.find(({ id }) => id === track.id)?.automationKeyframes !== drawn) return track
    const [was, is] = [volumeLeader(before, track), volumeLeader(after, track)]
    if (!was || !is || was.clips === is.clips) return track
    const stretches = stretchesOf(was, is)
    const hasStayed = stretches.every(
      ({ from, to, place }) => isSameTime(from, place(from)) && isSameTime(to, place(to)),
    )
    if (hasStayed) return track
    const along = Object.entries(drawn).map(([param, points]) => [
      param,
      points.length > 0 ? curveAlong(points, stretches) : points,
    ])
    return { ...track, automationKeyframes: Object.fromEntries(along) as typeof drawn }
  })
