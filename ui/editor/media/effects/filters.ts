import { clipById, isStabilizer, takesEffect } from '@/common/editing/effects'
import { EFFECT_CATALOG, EFFECT_CATEGORIES, type EffectDefinition, searchEffects } from '@/common/effects'
import { type EditorState, selectedClipIdsOf } from '@/common/project'
import { applyEffectToClips, NO_EFFECT_PICTURE, openStabilizer } from '@/ui/editor/effects'
import type { EditorContextValue } from '@/ui/editor/state'
import { effectSide } from '@/ui/render/effects'
import { globalToast } from '@/ui/shell/toast'

const isOffered = ({ id }: EffectDefinition) => effectSide(id) !== 'nobody'

const offeredCategories = new Set(EFFECT_CATALOG.filter(isOffered).map(({ category }) => category))

export const EFFECT_CATEGORY_LABELS: Record<string, string> = Object.fromEntries(
  EFFECT_CATEGORIES.map(({ id, label }) => [id, label]),
)

export const FILTER_CATEGORIES = [
  { id: 'all', label: 'Alle' },
  { id: 'favorites', label: 'Favoriten' },
  { id: 'recent', label: 'Zuletzt' },
  ...EFFECT_CATEGORIES.filter(({ id }) => offeredCategories.has(id)),
]

export function shownEffects(
  category: string,
  search: string,
  { effectFavorites, effectRecent }: Pick<EditorState, 'effectFavorites' | 'effectRecent'>,
): EffectDefinition[] {
  const found = searchEffects(search).filter(isOffered)
  if (category === 'all') return found
  if (category === 'favorites') return found.filter(({ id }) => effectFavorites.includes(id))
  if (category === 'recent')
    return effectRecent.flatMap((id) => found.find((effect) => effect.id === id) ?? [])
  return found.filter((effect) => effect.category === category)
}

export function applyEffectToSelection(
  editor: EditorContextValue,
  effect: EffectDefinition,
  params?: Record<string, unknown>,
) {
  const { getState, setInspectorRequest } = editor
  const state = getState()
  const selected = selectedClipIdsOf(state)
  const clipIds = selected.filter((id) => {
    const clip = clipById(state, id)
    return clip && takesEffect(clip, effect)
  })
  if (clipIds.length === 0) {
    globalToast.info(selected.length ? NO_EFFECT_PICTURE : 'Wähle zuerst einen Clip in der Timeline aus.')
    return
  }
  if (isStabilizer(effect.id)) return openStabilizer(editor, clipIds[0]!)
  applyEffectToClips(editor, clipIds, effect.id, params)
  // All of them are locked, as people have just been told.
  if (getState().tracks === state.tracks) return
  // Its settings are what comes next.
  setInspectorRequest({ category: 'video', tab: 'effekte', nonce: Date.now() })
  globalToast.success(`${effect.displayName} angewendet`, 1800)
}
