import type { EffectDefinition } from '@/common/effects'
import type { EditorAction } from '@/common/project'
import { createEffectInstance } from './instances'

/** The name under which a dragged effect travels. */
export const EFFECT_DRAG_KEY = 'effectId'

/** Puts an effect on clips as one step of the work, each with an instance of its own. */
export function applyEffectToClips(
  dispatch: (action: EditorAction) => void,
  clipIds: readonly string[],
  effect: string | EffectDefinition,
  params?: Record<string, unknown>,
) {
  const actions = clipIds.flatMap((clipId) => {
    const effectInstance = createEffectInstance(effect, params)
    return effectInstance ? [{ type: 'ADD_EFFECT_INSTANCE', payload: { clipId, effectInstance } }] : []
  })
  if (actions.length > 1)
    dispatch({ type: 'BEGIN_TRANSACTION', payload: { actionType: 'ADD_EFFECT_INSTANCE' } })
  for (const action of actions) dispatch(action)
  if (actions.length > 1) dispatch({ type: 'END_TRANSACTION' })
}
