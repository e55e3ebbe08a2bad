/*
 * Lists the ways in, ways out and loops that a text can take, and finds the id of the one that a
 * model means by a loose name.
 */
import {
  ENTRANCE_ANIMATION_PRESETS,
  EXIT_ANIMATION_PRESETS,
  LOOP_ANIMATION_PRESETS,
} from '@/common/animations'
import { mapValues } from '@/common/basics'

export const PRESETS = {
  in: ENTRANCE_ANIMATION_PRESETS,
  out: EXIT_ANIMATION_PRESETS,
  loop: LOOP_ANIMATION_PRESETS,
}
export type PresetKind = keyof typeof PRESETS

export const PRESET_IDS = mapValues(PRESETS, (presets) => presets.map(({ id }) => id))

/** The preset that a model means by a name such as "slide up", or by the one that people read. */
export function resolveTextPreset(kind: PresetKind, given: unknown): string | null {
  const name = String(given ?? '')
    .trim()
    .toLowerCase()
    .replace(/[\s_]+/g, '-')
  if (!name) return null
  // Tried in order, and only ids that exist for the kind count. For in, 'slide up' gives slide-up,
  // slide-up-in and slide-in-up, while 'fade out' gives fade-in by the last rule.
  const candidates =
    kind === 'loop'
      ? [name, `loop-${name}`]
      : [
          name,
          `${name}-${kind}`,
          name.replace(/^(slide|drop|rise)-?/, `$1-${kind}-`).replace(/-$/, ''),
          `${name.replace(/-(?:in|out)$/, '')}-${kind}`,
        ]
  // The German name counts only when no candidate fits.
  const called = PRESETS[kind].find(({ nameDe }) => nameDe.toLowerCase().replaceAll(' ', '-') === name)
  return candidates.find((id) => PRESET_IDS[kind].includes(id)) ?? called?.id ?? null
}
