import type { EditorAction } from '@/common/editing'
import { beginningOn, clipById, createEffectInstance } from '@/common/editing/effects'
import { isKeptFromTools } from '@/ui/editor/commands'
import type { EditorContextValue } from '@/ui/editor/state'

/** The name under which a dragged effect travels. */
export const EFFECT_DRAG_KEY = 'effectId'

/** Why an effect can't go to what was chosen. */
export const NO_EFFECT_PICTURE = 'Dieser Effekt wirkt nicht auf diese Art von Clip.'

/** Puts an effect on clips as one step of the work, each with an instance of its own. */
export function applyEffectToClips(
  { apply, getState }: Pick<EditorContextValue, 'apply' | 'getState'>,
  clipIds: readonly string[],
  effect: string,
  params?: Record<string, unknown>,
) {
  const actions = clipIds.flatMap((clipId): EditorAction[] => {
    const beginning = beginningOn(clipById(getState(), clipId), effect, getState(), params)
    const effectInstance = createEffectInstance(effect, beginning)
    return effectInstance ? [{ type: 'ADD_EFFECT_INSTANCE', payload: { clipId, effectInstance } }] : []
  })
  apply(actions)
}

/** It works on what is measured of a clip, so it has a dialog in place of parameters. */
export function openStabilizer(
  editor: Pick<EditorContextValue, 'dispatch' | 'getState' | 'setShowStabilization'>,
  id: string,
) {
  if (isKeptFromTools(editor, { id })) return
  editor.dispatch({ type: 'SELECT_CLIP', payload: id })
  editor.setShowStabilization(true)
}
