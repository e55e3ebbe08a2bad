import { millionths } from '@/common/basics'
import { CUT_TOLERANCE_S, type EditorState, leadsFilm, SAME_TIME_S } from '@/common/project'
import { timelineEnd } from '@/common/timeline'
import { workAreaFromInOut } from '../ops/range'
import { whereNow } from './whereNow'

const JUST_BEFORE_S = CUT_TOLERANCE_S + 0.01

/** A range goes on framing the same pictures, also while it is off; it goes with them when all of these are cut out. */
export function rangeAlong(before: EditorState, after: EditorState): EditorState {
  const { workAreaIn: from, workAreaOut: to, timelineInPoint, timelineOutPoint } = after
  const isSet = before.workAreaIn !== from || before.workAreaOut !== to
  const [film, now] = [before, after].map(({ tracks }) => tracks.find(leadsFilm)?.clips)
  if (isSet || (!from && to === null) || !film || !now || film === now) return after
  const [was, is] = [whereNow(before, before), whereNow(before, after)]
  const shift = (time: number) => millionths(is(time).time - was(time).time)
  const start = from && Math.max(0, from + shift(from))
  const evenTo = (time: number) => 2 * shift(time - JUST_BEFORE_S) - shift(time - 2 * JUST_BEFORE_S)
  // What is put in at the end lies behind it.
  const end = to && to + Math.min(shift(to), evenTo(to))
  const length = (end ?? Number.POSITIVE_INFINITY) - start
  if ((start === from && end === to) || length < -SAME_TIME_S) return after
  const isBehindFilm = end !== null && start >= timelineEnd(after.tracks) - SAME_TIME_S
  if (length <= SAME_TIME_S || isBehindFilm) return { ...after, ...workAreaFromInOut(null, null) }
  const inOut = { timelineInPoint: timelineInPoint && start, timelineOutPoint: timelineOutPoint && end }
  return { ...after, workAreaIn: start, workAreaOut: end, ...inOut }
}
