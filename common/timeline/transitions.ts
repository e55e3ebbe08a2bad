import { CUT_TOLERANCE_S, clipEnd, type TimelineClip, type Transition } from '@/common/project'
import { transitionRow } from '@/common/transitions'

/** Clips that miss each other by less than this still count as neighbours. */
export const DEFAULT_TRANSITION_DURATION = 0.5

export const transitionKind = (transition: Transition | null | undefined): string =>
  transition?.id || transition?.type || ''

const durationOf = (transition: Transition) => transition.duration || DEFAULT_TRANSITION_DURATION

export interface TransitionState {
  transitionIn: Transition | null
  transitionOut: Transition | null
  /** Each side keeps its own, or a short clip would flash where one side takes over from the other. */
  transitionInProgress: number
  transitionOutProgress: number
}

export const NO_TRANSITION: Readonly<TransitionState> = {
  transitionIn: null,
  transitionOut: null,
  transitionInProgress: 0,
  transitionOutProgress: 0,
}

type Neighbour = TimelineClip | null | undefined

const touches = (earlier: Neighbour, later: Neighbour) =>
  Boolean(earlier && later && clipEnd(earlier) - later.start > -CUT_TOLERANCE_S)

/** Of older projects; they turn each clip for itself. */
const TURNING = ['rotate', 'flip']

/** Whether both clips are one picture while it runs. */
export function mixesClips(transition: Transition): boolean {
  const kind = transitionKind(transition)
  return !transitionRow(kind).sides && !TURNING.includes(kind)
}

/** One movement from the clip before a cut to the one behind it. */
export interface CutMovement {
  transition: Transition
  /** Whether this clip leaves or comes. */
  role: 'from' | 'to'
  /** 0 all of the leaving clip, 1 all of the coming one. */
  progress: number
}

/** Seconds of a clip that one of its transitions takes; in a short clip two share its length. */
function lengthIn(clip: TimelineClip, transition: Transition, other: Transition | null | undefined): number {
  const wanted = durationOf(transition)
  const both = wanted + (other ? durationOf(other) : 0)
  return both <= clip.duration ? wanted : (clip.duration * wanted) / both
}

interface CutTransition {
  transition: Transition
  /** Seconds that it takes of the leaving clip, and of the coming one. */
  before: number
  after: number
}

/** What leads from a clip to the one behind it. */
export function transitionOver(from: TimelineClip, to: TimelineClip): CutTransition | null {
  if (!touches(from, to) || from.disabled || to.disabled) return null
  const leaving = from.transitionOut ?? to.transition
  const coming = to.transitionIn ?? to.transition
  const transition = coming ?? leaving
  if (!transition) return null
  const before = leaving ? lengthIn(from, leaving, from.transitionIn ?? from.transition) : 0
  const after = coming ? lengthIn(to, coming, to.transitionOut) : 0
  return { transition, before, after }
}

/** The same where both clips are one picture meanwhile. */
function movementOver(from: TimelineClip, to: TimelineClip): CutTransition | null {
  const over = transitionOver(from, to)
  if (!over || !mixesClips(over.transition)) return null
  const leaving = from.transitionOut ?? to.transition
  return leaving && transitionKind(leaving) !== transitionKind(over.transition) ? null : over
}

export function cutMovementAt(
  clip: TimelineClip,
  previous: Neighbour,
  next: Neighbour,
  time: number,
): CutMovement | null {
  const coming = previous && movementOver(previous, clip)
  const elapsed = time - clip.start
  if (coming && elapsed < coming.after) {
    const { transition, before, after } = coming
    return { transition, role: 'to', progress: (before + elapsed) / (before + after) }
  }
  const leaving = next && movementOver(clip, next)
  const begun = leaving ? time - clipEnd(clip) + leaving.before : 0
  if (!leaving || begun <= 0) return null
  const { transition, before, after } = leaving
  return { transition, role: 'from', progress: begun / (before + after) }
}

/** A clip's transitions of its own; where it becomes one picture with its neighbour, it has none there. */
export function transitionStateAt(
  clip: TimelineClip,
  previous: Neighbour,
  next: Neighbour,
  time: number,
  isAlone = false,
): TransitionState {
  const state: TransitionState = { ...NO_TRANSITION }
  const incoming = clip.transitionIn ?? (touches(previous, clip) ? clip.transition : null)
  const elapsed = time - clip.start
  // In a piece that was cut off within it, it ends at the cut.
  const lengthOf = (transition: Transition) => Math.min(durationOf(transition), clip.duration)
  const mixes = (earlier: Neighbour, later: Neighbour) =>
    !isAlone && earlier && later && movementOver(earlier, later)
  if (incoming && elapsed >= 0 && elapsed < lengthOf(incoming) && !mixes(previous, clip)) {
    state.transitionIn = incoming
    state.transitionInProgress = elapsed / lengthOf(incoming)
  }
  const outgoing = clip.transitionOut ?? (touches(clip, next) ? next?.transition : null)
  const left = clipEnd(clip) - time
  if (outgoing && left >= 0 && left < lengthOf(outgoing) && !mixes(clip, next)) {
    state.transitionOut = outgoing
    state.transitionOutProgress = 1 - left / lengthOf(outgoing)
  }
  return state
}
