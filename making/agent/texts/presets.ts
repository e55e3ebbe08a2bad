import {
  ENTRANCE_ANIMATION_PRESETS,
  EXIT_ANIMATION_PRESETS,
  LOOP_ANIMATION_PRESETS,
} from '@/common/animations'

export type PresetKind = 'in' | 'out' | 'loop'

const idsOf = (presets: readonly { id: string }[]) => presets.map(({ id }) => id)

export const PRESET_IDS: Readonly<Record<PresetKind, readonly string[]>> = {
  in: idsOf(ENTRANCE_ANIMATION_PRESETS),
  out: idsOf(EXIT_ANIMATION_PRESETS),
  loop: idsOf(LOOP_ANIMATION_PRESETS),
}

/** The preset that a model means by a name such as "slide up". */
export function resolveTextPreset(kind: PresetKind, given: unknown): string | null {
  const name = String(given ?? '')
    .trim()
    .toLowerCase()
    .replace(/[\s_]+/g, '-')
  if (!name) return null
  const candidates =
    kind === 'loop'
      ? [name, `loop-${name}`]
      : [
          name,
          `${name}-${kind}`,
          name.replace(/^(slide|drop|rise)-?/, `$1-${kind}-`).replace(/-$/, ''),
          `${name.replace(/-(?:in|out)$/, '')}-${kind}`,
        ]
  return candidates.find((id) => PRESET_IDS[kind].includes(id)) ?? null
}
