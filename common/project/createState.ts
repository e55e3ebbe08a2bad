import { mainComposition } from './defaults'
import type { EditorState } from './editorState'
import { type FieldRule, STATE_FIELDS } from './fields'

/** The lists that outlive a session in the page's own storage. */
export type StoredEffectLists = Pick<EditorState, 'effectFavorites' | 'effectRecent' | 'effectPresets'>

/** An empty project as the editor starts it. */
export function createEditorState(): EditorState {
  const state: Record<string, unknown> = {}
  for (const [field, { initial }] of Object.entries(STATE_FIELDS) as [string, FieldRule][]) {
    const value = initial()
    if (value !== undefined) state[field] = value
  }
  const fresh = state as unknown as EditorState
  return { ...fresh, compositions: [mainComposition(fresh.tracks)] }
}
