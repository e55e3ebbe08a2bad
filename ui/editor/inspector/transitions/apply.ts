import { createWishes } from '@/common/async'
import { messageOf } from '@/common/basics'
import { actionWith, compositionWith, historyCoalesceKey, type OpenProject } from '@/common/editing'
import { type CutPoint, isOfClip, type Transition } from '@/common/project'
import { transitionKind } from '@/common/timeline'
import { setTransitionSfxActions } from '@/making/sfx'
import { newTransition, TRANSITION_CATALOGUE, type TransitionEntry } from '@/ui/render/transitions'
import { globalToast } from '@/ui/shell/toast'

export const isCutOf = (cut: CutPoint, clipId: string) => cut.fromClipId === clipId || cut.toClipId === clipId

/** The chosen cut, also once somebody else has cut its clips; else one of the clip's own. */
export const cutShown = (cuts: readonly CutPoint[], clipId: string, was?: CutPoint) =>
  cuts.find((cut) => isOfClip(cut.fromClipId, was?.fromClipId) && isOfClip(cut.toClipId, was?.toClipId)) ??
  cuts.find((cut) => isCutOf(cut, clipId)) ??
  cuts[0]

/** A transition of another kind, as long and with the sound that somebody has set; the usual ones belong to a kind. */
export function triedInstead(current: Transition | null | undefined, entry: TransitionEntry): Transition {
  const before = TRANSITION_CATALOGUE.find(({ type }) => type === transitionKind(current))
  const usual = before && newTransition(before)
  const isOwn = (name: 'duration' | 'sfx') =>
    current && usual && JSON.stringify(current[name]) !== JSON.stringify(usual[name])
  return {
    ...newTransition(entry),
    ...(isOwn('duration') && { duration: current!.duration }),
    ...(isOwn('sfx') && { sfx: current!.sfx }),
  }
}

/** Edits that give a cut's second clip the transition's sound; null where it can't have that. */
const soundActions = ({ state, path }: OpenProject, clipId: string, sfx: Transition['sfx']) =>
  setTransitionSfxActions({ state, clipId, sfx, projectPath: path }).catch((error) => {
    console.warn('[Inspector] transition sound:', error)
    globalToast.error(`Sound konnte nicht gesetzt werden: ${messageOf(error)}`)
    return null
  })

const isSame = (one: Transition['sfx'], other: Transition['sfx']) =>
  one?.id === other?.id && one?.gainDb === other?.gainDb

/** The last choice for each clip. What was chosen before it may still be fetching its sound, and comes too late. */
const choose = createWishes()

/** Puts a transition on a cut, or takes it away, together with its sound; setting it up is one step of undo. */
export async function applyTransition(
  project: OpenProject,
  { fromClipId, toClipId }: Pick<CutPoint, 'fromClipId' | 'toClipId'>,
  transition: Transition | null,
  earlierSound: Transition['sfx'],
) {
  const isLast = choose(toClipId)
  // Its sound may still be on its way when another composition is opened.
  const film = compositionWith(project, toClipId)
  // A sound that only stays where it is must not be placed anew with each pull at a slider.
  const sounds = isSame(transition?.sfx, earlierSound)
    ? []
    : await soundActions(film, toClipId, transition?.sfx)
  if (!isLast()) return
  const heard = sounds || !transition ? transition : { ...transition, sfx: earlierSound }
  const change = actionWith('ADD_TRANSITION', { clipAId: fromClipId, clipBId: toClipId, transition: heard })
  film.apply([...(sounds ?? []), change], { merge: historyCoalesceKey(change) })
}
