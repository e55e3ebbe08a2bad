import {
  type AnimationPreset,
  COMBO_ANIMATION_PRESETS,
  type ComboPreset,
  ENTRANCE_ANIMATION_PRESETS,
  EXIT_ANIMATION_PRESETS,
  findAnimationPreset,
  LOOP_ANIMATION_PRESETS,
} from '@/common/animations'
import { without } from '@/common/basics'
import type { ClipAnimation, ClipLoopAnimation } from '@/common/project'

export type AnimationSlot = keyof ClipAnimation
export type CatalogPreset = AnimationPreset | ComboPreset

/** What each kind of animation offers and where a clip keeps it. */
const KINDS: Record<string, { slot: AnimationSlot; presets: readonly CatalogPreset[] }> = {
  einblenden: { slot: 'in', presets: ENTRANCE_ANIMATION_PRESETS },
  ausblenden: { slot: 'out', presets: EXIT_ANIMATION_PRESETS },
  schleife: { slot: 'loop', presets: LOOP_ANIMATION_PRESETS },
}
const COMBO = { slot: 'combo' as const, presets: COMBO_ANIMATION_PRESETS }

const kindOf = (kind: string) => KINDS[kind] ?? COMBO
export const slotOf = (kind: string): AnimationSlot => kindOf(kind).slot

/** A way in and out at once leaves no room for single ones. */
const GIVES_WAY = { in: ['combo'], out: ['combo'], loop: [], combo: ['in', 'out'] }

/** The clip's animation with one slot filled or emptied. */
export function withSlot(
  animation: ClipAnimation | undefined,
  slot: AnimationSlot,
  value: ClipLoopAnimation | null,
): ClipAnimation {
  if (!value) return without({ ...animation }, [slot])
  return { ...without({ ...animation }, GIVES_WAY[slot]), [slot]: value }
}

export function presetsFor(kind: string, search: string): readonly CatalogPreset[] {
  const wanted = search.trim().toLowerCase()
  const { presets } = kindOf(kind)
  return wanted
    ? presets.filter(({ nameDe, tag }) =>
        [nameDe, tag ?? ''].some((text) => text.toLowerCase().includes(wanted)),
      )
    : presets
}

/** The chosen preset of a kind; a combination counts for the way in and the way out. */
export function currentPresetFor(kind: string, animation: ClipAnimation | undefined): string | undefined {
  const slot = slotOf(kind)
  const own = animation?.[slot]?.presetId
  return own || (slot === 'in' || slot === 'out' ? animation?.combo?.presetId : undefined)
}

/** Takes the preset of a kind away that is shown as chosen, also where that is a combination. */
export function withoutPreset(animation: ClipAnimation | undefined, kind: string): ClipAnimation {
  const slot = slotOf(kind)
  const isFromCombo = !animation?.[slot] && (slot === 'in' || slot === 'out')
  return withSlot(animation, isFromCombo ? 'combo' : slot, null)
}

const OPPOSITE = { in: 'out', out: 'in' } as const

/** A clip comes and goes quickly, so that it stands in between; who wants it slower pulls at its times. */
const LONGEST_WAY_MS = 500

export function withPreset(
  animation: ClipAnimation | undefined,
  kind: string,
  preset: CatalogPreset,
  clipDuration: number,
): ClipAnimation {
  const slot = slotOf(kind)
  const total = (clipDuration || 5) * 1000
  const lengthOf = (ms: number) => Math.min(ms, LONGEST_WAY_MS, Math.round(total / 3))
  const record = { presetId: preset.id, delayMs: 0, intensity: 100 }
  // Without an end it lasts as long as its clip, whatever becomes of that.
  if (slot === 'loop')
    return withSlot(animation, slot, { ...record, durationMs: preset.defaultDurationMs, startMs: 0 })
  const before = animation?.[slot]
  const wanted = before && findAnimationPreset(before.presetId)?.defaultDurationMs
  // A length that somebody has set stays while others are tried.
  const isSet = before?.durationMs && wanted && before.durationMs !== lengthOf(wanted)
  const durationMs = isSet ? Math.min(before.durationMs!, total) : lengthOf(preset.defaultDurationMs)
  const next = withSlot(animation, slot, { ...record, durationMs })
  const otherSlot = slot === 'combo' ? null : OPPOSITE[slot]
  const other = otherSlot && animation?.[otherSlot]
  if (!otherSlot || !other || (other.durationMs ?? 0) + durationMs < total) return next
  const otherPreset = findAnimationPreset(other.presetId)
  return {
    ...next,
    [otherSlot]: { ...other, durationMs: lengthOf(otherPreset?.defaultDurationMs ?? LONGEST_WAY_MS) },
  }
}
