import { countPassing } from '@/common/basics'
import {
  clipEnd,
  type EditorState,
  inTimeOrder,
  isMainTrack,
  SAME_TIME_S,
  type TimelineClip,
} from '@/common/project'
import { setClips } from './find'
import { followMoves, ledOn, movesBetween } from './links'
import { goesWithPicture, keepInStep, type Ripple, staysOverFilm } from './syncLock'

/** Time that comes or goes before what begins there. */
interface LengthChange {
  from: number
  by: number
}

/** Gaps shorter than a picture, by where they begin: they would come to lie on a whole one and be seen as black. */
function flashesOf({ tracks, fps }: EditorState, trackId: string): (time: number) => number {
  const film = tracks.find((track) => track.id === trackId && isMainTrack(track))?.clips ?? []
  const starts = inTimeOrder(film).map(({ start }) => start)
  return (time) => {
    const next = starts[countPassing(starts, (start) => start < time - SAME_TIME_S)] ?? 0
    return next > time + ROUNDING && next < time + 1 / (fps || 30) - SAME_TIME_S ? next - time : 0
  }
}

/** How far such changes on a track take what begins at a time. */
export function rippleOf(state: EditorState, trackId: string, changes: readonly LengthChange[]): Ripple {
  const ordered = changes.toSorted((a, b) => a.from - b.from)
  let sum = 0
  const flashAt = flashesOf(state, trackId)
  const sums = [0, ...ordered.map(({ from, by }) => (sum += by && by - flashAt(from)))]
  return (time) => sums[countPassing(ordered, ({ from }) => from <= time + SAME_TIME_S)]!
}

/**
 * Moves the clips of a track that start at or after a time, and with them their linked partners. The picture
 * leads: a sound that belongs to a picture elsewhere moves with that picture only, or it would move twice when
 * both tracks ripple. Tracks with Sync Lock go along.
 */
export function rippleTrack(state: EditorState, trackId: string, ...changes: LengthChange[]): EditorState {
  if (changes.every(({ by }) => !by)) return state
  const ripple = rippleOf(state, trackId, changes)
  return keepInStep(state, shiftTrack(state, trackId, ripple), new Set([trackId]), ripple)
}

export function shiftTrack(state: EditorState, trackId: string, ripple: Ripple): EditorState {
  const track = state.tracks.find((candidate) => candidate.id === trackId)
  if (!track) return state
  const led = ledOn(state, track)
  const clips = inTimeOrder(track.clips)
  const isInStep = staysOverFilm(state, track)
  let end = 0
  const shifted = clips.map((clip) => {
    const delta = ripple(clip.start)
    // Each of these stays over its own picture, as far as the one before leaves room.
    if (isInStep && goesWithPicture(clip)) {
      const start = delta > 0 ? Math.max(clip.start, end) : clip.start
      end = start + clip.duration
      return start === clip.start ? clip : { ...clip, start }
    }
    const moves = delta !== 0 && !led.has(clip.id)
    const wanted = Math.max(0, clip.start + delta)
    // A sound that stays can stand in the way of those behind it.
    const start = !moves
      ? clip.start
      : delta < 0 && led.size
        ? Math.min(clip.start, Math.max(wanted, end))
        : wanted
    end = Math.max(end, start + clip.duration)
    return start === clip.start ? clip : { ...clip, start }
  })
  const moves = movesBetween(clips, shifted)
  return moves.size ? followMoves(setClips(state, trackId, shifted), moves) : state
}

/** Gives a track a new list of clips and lets the linked partners of those that moved follow. */
export function rearrange(state: EditorState, trackId: string, clips: TimelineClip[]): EditorState {
  const before = state.tracks.find((track) => track.id === trackId)?.clips ?? []
  return followMoves(setClips(state, trackId, clips), movesBetween(before, clips))
}

/** Sums of times differ in their last digits; a clip that fills a gap exactly overlaps nothing. */
const ROUNDING = 1e-9

export const overlaps = (clip: TimelineClip, start: number, duration: number) =>
  start < clipEnd(clip) - ROUNDING && start + duration > clip.start + ROUNDING

/** Whether something can lie among clips with none in its way. */
export const isFreeAmong = (
  clips: readonly TimelineClip[],
  { start, duration }: Pick<TimelineClip, 'start' | 'duration'>,
) => !clips.some((clip) => overlaps(clip, start, duration))
