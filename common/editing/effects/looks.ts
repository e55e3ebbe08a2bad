/*
 * Lists the colour looks, puts their sliders onto a clip's settings and recognises them again. A
 * look is known by its values alone, so each entry needs its own mix of the five slider values; of
 * two alike, the first would be found.
 */
import type { SimpleColor } from '@/common/effects'
import { type neutralWheels, polarWheelPosition, WHEEL_ZONES, wheelToRgb } from './wheels'

export type ColorAdjust = NonNullable<SimpleColor['adjust']>

interface ColorLook {
  id: string
  label: string
  adjust: ColorAdjust
  wheels?: ReturnType<typeof neutralWheels>
}

const look = (id: string, label: string, adjust: ColorAdjust, wheels?: ColorLook['wheels']): ColorLook => ({
  id,
  label,
  adjust,
  wheels,
})

export const COLOR_LOOKS: readonly ColorLook[] = [
  look(
    'teal-orange',
    'Teal & Orange',
    { color: { temperature: 8, richness: 12 }, light: { contrast: 18 } },
    {
      lift: wheelToRgb('lift', polarWheelPosition(190, 0.45)),
      gamma: [1, 1, 1],
      gain: wheelToRgb('gain', polarWheelPosition(30, 0.3)),
    },
  ),
  look('warm', 'Warm', { color: { temperature: 30, richness: 8 }, light: { contrast: 5 } }),
  look('kuehl', 'Kühl', { color: { temperature: -30, richness: -7.5 }, light: { contrast: 6 } }),
  look('bleach-bypass', 'Bleach Bypass', { color: { richness: -82.5 }, light: { contrast: 45.8 } }),
  look('monochrom', 'Monochrom', { color: { richness: -100 }, light: { contrast: 15 } }),
]

/** The sliders that a look sets; it leaves the others alone. */
const LOOK_KEYS = [
  ['color', 'temperature'],
  ['color', 'richness'],
  ['light', 'contrast'],
  ['light', 'paleTones'],
  ['effects', 'fade'],
] as const

/**
 * A missing group or slider counts as 0, so unset and 0 are the same when compared.
 */
const adjusted = (adjust: ColorAdjust, [group, key]: (typeof LOOK_KEYS)[number]) =>
  (adjust[group] as Record<string, number | undefined> | undefined)?.[key] ?? 0

/**
 * Copies the groups first, so the settings passed in stay untouched.
 */
export function applyLookAdjust(look: Pick<ColorLook, 'adjust'>, adjust: ColorAdjust): ColorAdjust {
  const next = {
    ...adjust,
    color: { ...adjust.color },
    light: { ...adjust.light },
    effects: { ...adjust.effects },
  }
  // Sliders the look does not name go to 0, or the last look would show through: from teal-orange
  // to bleach-bypass, temperature falls from 8 to 0.
  for (const place of LOOK_KEYS)
    (next[place[0]] as Record<string, number>)[place[1]] = adjusted(look.adjust, place)
  return next
}

/**
 * The match is exact: "warm" with richness 9 instead of 8 gives null, and so do untouched sliders,
 * as no look is all zeros.
 */
export const matchingLookId = (adjust: ColorAdjust): string | null =>
  COLOR_LOOKS.find((look) =>
    LOOK_KEYS.every((place) => adjusted(look.adjust, place) === adjusted(adjust, place)),
  )?.id ?? null

/** Whether wheels still stand as a look left them. */
export const wheelsMatchALook = (params: Readonly<Record<string, unknown>>): boolean =>
  COLOR_LOOKS.some(
    ({ wheels }) =>
      wheels &&
      WHEEL_ZONES.every((zone) => {
        // A zone that is missing or no list fails the match. The small tolerance lets rounding in
        // the last digits pass.
        const own = params[zone]
        return Array.isArray(own) && wheels[zone].every((value, c) => Math.abs(value - own[c]) < 1e-6)
      }),
  )
