import { messageOf } from '@/common/basics'
import { type EditorAction, historyCoalesceKey } from '@/common/editing'
import type { CutPoint, Transition } from '@/common/project'
import { setTransitionSfxActions } from '@/making/sfx'
import type { EditorContextValue } from '@/ui/editor/state'
import { globalToast } from '@/ui/shell/toast'

type Editor = Pick<EditorContextValue, 'apply' | 'getState' | 'view'>

/** Edits that give a cut's second clip the transition's sound. */
async function soundActions({ getState, view }: Editor, clipId: string, sfx: Transition['sfx']) {
  try {
    const projectPath = view.get().currentProjectPath
    return await setTransitionSfxActions({ state: getState(), clipId, sfx, projectPath })
  } catch (error) {
    console.warn('[Inspector] transition sound:', error)
    globalToast.error(`Sound konnte nicht gesetzt werden: ${messageOf(error)}`)
    return []
  }
}

const isSame = (one: Transition['sfx'], other: Transition['sfx']) =>
  one?.id === other?.id && one?.gainDb === other?.gainDb

/** The last choice for each clip. What was chosen before it may still be fetching its sound, and comes too late. */
const latest = new Map<string, EditorAction>()

/** Puts a transition on a cut, or takes it away, together with its sound; setting it up is one step of undo. */
export async function applyTransition(
  editor: Editor,
  { fromClipId, toClipId }: Pick<CutPoint, 'fromClipId' | 'toClipId'>,
  transition: Transition | null,
  earlierSound: Transition['sfx'],
) {
  const change: EditorAction = {
    type: 'ADD_TRANSITION',
    payload: { clipAId: fromClipId, clipBId: toClipId, transition },
  }
  latest.set(toClipId, change)
  // A sound that only stays where it is must not be placed anew with each pull at a slider.
  const sounds = isSame(transition?.sfx, earlierSound)
    ? []
    : await soundActions(editor, toClipId, transition?.sfx)
  if (latest.get(toClipId) !== change) return
  latest.delete(toClipId)
  editor.apply([change, ...sounds], { merge: historyCoalesceKey(change) })
}
