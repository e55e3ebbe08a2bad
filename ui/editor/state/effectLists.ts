import { storedList } from '@/common/basics'
import type { EditorHistory } from '@/common/editing/history/editorHistory'
import { type EffectPreset, effectsAsSeen, type StoredEffectLists } from '@/common/project'

const KEYS = {
  effectFavorites: 'zq_effect_favorites',
  effectRecent: 'zq_effect_recent',
  effectPresets: 'zq_effect_presets',
} as const satisfies Record<keyof StoredEffectLists, string>

const LISTS = Object.keys(KEYS) as (keyof StoredEffectLists)[]

/** The user's own effect lists; they belong to no project. */
export const storedEffectLists = (): StoredEffectLists => ({
  effectFavorites: storedList(KEYS.effectFavorites),
  effectRecent: storedList(KEYS.effectRecent),
  effectPresets: storedList<EffectPreset>(KEYS.effectPresets).map((preset) => ({
    ...preset,
    effectInstances: effectsAsSeen(preset.effectInstances),
  })),
})

/** Writes the lists whenever the open project changes them. Answers what ends it. */
export function keepEffectLists(history: EditorHistory): () => void {
  let last = history.getState()
  return history.subscribe(() => {
    const state = history.getState()
    for (const list of LISTS)
      if (state[list] !== last[list]) localStorage.setItem(KEYS[list], JSON.stringify(state[list]))
    last = state
  })
}
