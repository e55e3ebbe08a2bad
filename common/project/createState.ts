import { mainComposition, type StoredEffectLists } from './defaults'
import { type FieldRule, STATE_FIELDS } from './fields'
import type { EditorState } from './state'

/** An empty project as the editor starts it. */
export function createEditorState(stored?: StoredEffectLists): EditorState {
  const state: Record<string, unknown> = {}
  for (const [field, { initial }] of Object.entries(STATE_FIELDS) as [string, FieldRule][]) {
    const value = initial()
    if (value !== undefined) state[field] = value
  }
  const fresh = state as unknown as EditorState
  return { ...fresh, compositions: [mainComposition(fresh.tracks)], ...stored }
}
