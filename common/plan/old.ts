import { captionTitle } from '@/common/captions'
import { actionWith, type EditorAction, isDrawnLow, isDuckedOnly, isHeld, isNoiseOf } from '@/common/editing'
import {
  clipEnd,
  isMainTrack,
  isSameTime,
  type RunPart,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import type { Draft, Effect, Placed } from './draft'
import { isOver, locking } from './lay'
import { clipsNamed, looseName } from './names'
import { songsBeyond } from './parts'
import { Unfit } from './unfit'

/** Less of a song hangs over a film by chance. */
const LEAST_S = 0.75

/** Edits that take clips away; on the main track the next ones move up, also those that are locked. */
export function removing(placed: readonly Placed[]): EditorAction[] {
  const gone = new Set(placed.map(({ clip }) => clip.id))
  const held = [...new Set(placed.map(({ track }) => track))].flatMap((track) =>
    track.clips.filter(({ id, locked }) => locked && (gone.has(id) || isMainTrack(track))),
  )
  const deleting = (isMain: boolean) => {
    const meant = placed.flatMap(({ clip, track }) => (isMainTrack(track) === isMain ? clip.id : []))
    const clipIds = [...new Set(meant)]
    return clipIds.length > 0 ? [actionWith('DELETE_SELECTED_CLIPS', { clipIds, forceRipple: isMain })] : []
  }
  const staying = held.filter(({ id }) => !gone.has(id))
  return [...locking(held, false), ...deleting(true), ...deleting(false), ...locking(staying, true)]
}

const isLocked = ({ clip, track }: Placed) => isHeld(track, clip)

/** Also what somebody has worked on since, but for another song or voice of theirs in its place. */
const isOfRuns = (draft: Draft, clip: TimelineClip) => {
  const isSound = clip.runPart === 'music' || clip.runPart === 'voice'
  return draft.isOfRuns(clip) && !(isSound && draft.isUsers(clip) && clip.title !== clip.planName)
}

/**
 * What a plan may take away, also captions of which somebody has changed no words; new ones leave room for those that look
 * unlike the others.
 */
function mayGo(draft: Draft, isForGood = false): (one: Placed) => boolean {
  const isMade = ({ runPart, planName }: TimelineClip) => runPart === 'caption' && planName !== undefined
  const isRestyled = isForGood || !draft.placed.some(({ clip }) => isMade(clip) && clip.runId !== undefined)
  const isAsSaid = ({ props, planName = '' }: TimelineClip) =>
    looseName(captionTitle(String(props?.text ?? ''))) === looseName(planName)
  return ({ clip }) =>
    isOfRuns(draft, clip) || (isRestyled && isMade(clip) && !draft.isNew(clip) && isAsSaid(clip))
}

/** What an earlier run laid of one sort goes, or the one of them that a plan names, where nobody holds it. */
export function withoutPart(draft: Draft, all: readonly Placed[], name?: string): Effect {
  const meant = name ? clipsNamed(all, name) : all
  const open = meant.filter(mayGo(draft, true)).filter((one) => !isLocked(one))
  if (name && meant.length === 0) return { note: `kein Clip heißt „${name}“` }
  return {
    actions: removing(open),
    ...(open.length < meant.length && { note: 'Eigenes und Gesperrtes bleibt' }),
  }
}

/** Takes away what a run has laid for the transition into a clip. */
export const withoutNoise = ({ placed, isOfRuns }: Draft, clip: TimelineClip): EditorAction[] =>
  removing(placed.filter((one) => isNoiseOf(one.clip, clip) && isOfRuns(one.clip)))

/** The picture that a film ends with whose last shot is the given one: that, or its ending. */
export function lastPicture({ clip, track }: Placed): TimelineClip | undefined {
  const behind = track.clips.filter(({ start }) => start > clip.start)
  return behind.every(({ isEnding }) => isEnding) ? (behind[0] ?? clip) : undefined
}

/** Hard cuts in front of the clips that are named, or in the whole film of the runs. */
export function withoutTransitions(draft: Draft, names: readonly string[]): EditorAction[] {
  // "A → B" names both.
  const name = names.at(-1)?.split('→').at(-1)
  const meant = name
    ? clipsNamed(draft.placed, name)
    : draft.placed.filter(({ clip, track }) => isMainTrack(track) && draft.isOfRuns(clip))
  const cut = meant.filter(({ clip }) => clip.transitionIn ?? clip.transition)
  // A hard cut into the last picture says nothing of how the film ends.
  const last = name && cut.length > 0 ? [] : meant.map(lastPicture)
  return [
    ...last.flatMap((clip) =>
      clip?.transitionOut ? actionWith('ADD_TRANSITION', { clipAId: clip.id, transition: null }) : [],
    ),
    ...cut.flatMap((one) => (isLocked(one) ? [] : withoutNoise(draft, one.clip))),
    ...cut.map(({ clip, track }) => {
      const before = track.clips.find((other) => isSameTime(clipEnd(other), clip.start))
      return actionWith('ADD_TRANSITION', { clipAId: before?.id, clipBId: clip.id, transition: null })
    }),
  ]
}

/** Music that gave way is as loud as ever. */
export function withoutDucking(draft: Draft): Effect {
  const low = draft.placed.filter(({ clip }) => isDrawnLow(clip) || clip.props?.isDuckable)
  const open = low.filter((one) => !isLocked(one) && (isDuckedOnly(one.clip) || !isDrawnLow(one.clip)))
  return {
    actions: open.map(({ clip }) =>
      actionWith('UPDATE_CLIP_PROPS', { clipId: clip.id, props: { isDuckable: false } }),
    ),
    ...(open.length < low.length && { note: 'Eigenes und Gesperrtes bleibt' }),
  }
}

/**
 * Takes away what an earlier run laid for the same purpose, wherever it lies by now. Refuses where clips of the user's
 * are in the way, unless they agreed that these go, and where it is locked: two songs or voices would play at once.
 */
export function makingRoom(
  draft: Draft,
  part: RunPart,
  { track, place }: { track?: TimelineTrack | null; place?: Pick<TimelineClip, 'start' | 'duration'> } = {},
): EditorAction[] {
  const same = [
    ...draft.partsOf(part).filter(({ clip }) => !draft.isNew(clip)),
    ...(part === 'music' && draft.follows ? songsBeyond(draft.follows, LEAST_S) : []),
  ]
  const onTrack = (track?.clips ?? []).flatMap((clip) =>
    draft.behind.has(clip.id) ? [] : { clip, track: track! },
  )
  // What nobody sees or hears is in nobody's way.
  const isInTheWay = ({ clip, track: { hidden, muted, type } }: Placed) =>
    draft.isUsers(clip) &&
    !isOfRuns(draft, clip) &&
    !hidden &&
    !(muted && type === 'audio') &&
    (!place || isOver(clip, place))
  // New captions leave room for the user's own.
  const own = part === 'caption' ? [] : [...same, ...onTrack].filter(isInTheWay)
  if (own.length > 0) {
    const names = [...new Set(own.map((one) => one.track.name))]
    draft.keep(own)
    throw new Unfit(`auf „${names.join('“ und „')}“ liegen eigene Clips`)
  }
  const old = [...same, ...onTrack].filter(mayGo(draft))
  const fixed = old.find(isLocked)
  if (fixed) throw new Unfit(`„${fixed.track.name}“ ist gesperrt, und was dort liegt, bleibt`)
  return removing(old)
}
