import { clipEnd, type TimelineClip, type Transition } from '@/common/project'

/** Clips that miss each other by less than this still count as neighbours. */
const TOUCHING = 0.05
export const DEFAULT_TRANSITION_DURATION = 0.5

export const CROSSFADE_TRANSITIONS: ReadonlySet<string> = new Set(['crossfade', 'dissolve'])

export const transitionKind = (transition: Transition | null | undefined): string =>
  transition?.id || transition?.type || ''

export const isCrossfadeTransition = (transition: Transition | null | undefined) =>
  CROSSFADE_TRANSITIONS.has(transitionKind(transition))

const durationOf = (transition: Transition) => transition.duration || DEFAULT_TRANSITION_DURATION

export interface TransitionState {
  transitionIn: Transition | null
  transitionOut: Transition | null
  /** Each side keeps its own, or a short clip would flash where one side takes over from the other. */
  transitionInProgress: number
  transitionOutProgress: number
  /** The clip before this one stays under it, since both are mixed. */
  mixesWithPrevious: boolean
}

export const NO_TRANSITION: Readonly<TransitionState> = {
  transitionIn: null,
  transitionOut: null,
  transitionInProgress: 0,
  transitionOutProgress: 0,
  mixesWithPrevious: false,
}

type Neighbour = TimelineClip | null | undefined

const touches = (earlier: Neighbour, later: Neighbour) =>
  Boolean(earlier && later && clipEnd(earlier) - later.start > -TOUCHING)

export function transitionStateAt(
  clip: TimelineClip,
  previous: Neighbour,
  next: Neighbour,
  time: number,
): TransitionState {
  const state: TransitionState = { ...NO_TRANSITION }
  const incoming = clip.transitionIn ?? (touches(previous, clip) ? clip.transition : null)
  const elapsed = time - clip.start
  if (incoming && elapsed >= 0 && elapsed < durationOf(incoming)) {
    state.transitionIn = incoming
    state.transitionInProgress = elapsed / durationOf(incoming)
    state.mixesWithPrevious =
      touches(previous, clip) && !previous?.disabled && isCrossfadeTransition(incoming)
  }
  const outgoing = clip.transitionOut ?? (touches(clip, next) ? next?.transition : null)
  const left = clipEnd(clip) - time
  if (outgoing && left >= 0 && left < durationOf(outgoing)) {
    state.transitionOut = outgoing
    state.transitionOutProgress = 1 - left / durationOf(outgoing)
  }
  return state
}

/** The same for a clip among the clips of its track, which are in time order. */
export function transitionStateInList(
  clip: TimelineClip,
  sortedClips: readonly TimelineClip[],
  time: number,
): TransitionState {
  const place = sortedClips.findIndex(({ id }) => id === clip.id)
  const isListed = place >= 0
  return transitionStateAt(
    clip,
    isListed ? sortedClips[place - 1] : null,
    isListed ? sortedClips[place + 1] : null,
    time,
  )
}
