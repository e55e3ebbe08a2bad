/*
 * Decides which effects are offered as filters and applies a chosen one to the selected clips.
 * Applying first drops the clips that cannot take the effect, then either opens the stabilizer or
 * changes the clips, and finally brings up the settings with a notice.
 */
import { clipById, isStabilizer, takesEffect } from '@/common/editing/effects'
import { EFFECT_CATALOG, type EffectDefinition, searchEffects } from '@/common/effects'
import { selectedClipIdsOf } from '@/common/project'
import {
  applyEffectToClips,
  categoriesOfEffects,
  NO_EFFECT_PICTURE,
  openStabilizer,
} from '@/ui/editor/effects'
import type { EditorContextValue } from '@/ui/editor/state'
import { effectSide } from '@/ui/render/effects'
import { globalToast } from '@/ui/shell/toast'

/**
 * Effects whose side is 'nobody' are kept out of both the categories and the search results.
 */
const isOffered = ({ id }: EffectDefinition) => effectSide(id) !== 'nobody'

/**
 * Worked out once on load, so no category is listed for effects that are not offered.
 */
export const FILTER_CATEGORIES = categoriesOfEffects(EFFECT_CATALOG.filter(isOffered))

export const offeredEffects = (search: string) => searchEffects(search).filter(isOffered)

export function applyEffectToSelection(
  editor: EditorContextValue,
  effect: EffectDefinition,
  params?: Record<string, unknown>,
) {
  const { getState, setInspectorRequest } = editor
  // This state is kept for the comparison after applying: an unchanged `tracks` array means that
  // nothing was altered, and then neither the settings nor the success notice appear.
  const state = getState()
  const selected = selectedClipIdsOf(state)
  const clipIds = selected.filter((id) => {
    const clip = clipById(state, id)
    return clip && takesEffect(clip, effect)
  })
  // Two cases end here: clips are selected but none can take the effect, or nothing is selected at
  // all.
  if (clipIds.length === 0) {
    globalToast.info(selected.length ? NO_EFFECT_PICTURE : 'Wähle zuerst einen Clip in der Timeline aus.')
    return
  }
  // The stabilizer opens for one clip only, the first suitable one of the selection.
  if (isStabilizer(effect.id)) return openStabilizer(editor, clipIds[0]!)
  applyEffectToClips(editor, clipIds, effect.id, params)
  // All of them are locked, as people have just been told.
  if (getState().tracks === state.tracks) return
  // Its settings are what comes next.
  setInspectorRequest({ category: 'video', tab: 'effekte', nonce: Date.now() })
  globalToast.success(`${effect.displayName} angewendet`, 1800)
}
