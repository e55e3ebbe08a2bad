/*
 * Gives the style of a single word while it comes in. Loose settings are first resolved into a
 * complete preset, then the time since the word's start becomes a progress that drives its pose
 * and opacity. Once the word has arrived the style is empty, so nothing of the entrance stays on
 * it.
 */
import type { CSSProperties } from 'react'
import { clamp, clamp01, numberIn, thousandths } from '@/common/basics'
import { EASINGS } from './selector'

export const TEXT_IN_PRESETS = ['fade', 'fade-slide', 'pop', 'rise'] as const
type TextInPreset = (typeof TEXT_IN_PRESETS)[number]

const TEXT_IN_PRESET_DEFAULTS: Readonly<Record<TextInPreset, { durationS: number; dx: number; dy: number }>> =
  {
    fade: { durationS: 0.15, dx: 0, dy: 0 },
    'fade-slide': { durationS: 0.15, dx: 30, dy: 0 },
    pop: { durationS: 0.12, dx: 0, dy: 0 },
    rise: { durationS: 0.15, dx: 0, dy: 20 },
  }

/**
 * back-out rises above 1 before it settles there, which makes a popping word grow slightly past
 * its size.
 */
const TEXT_IN_EASINGS: Readonly<Record<string, (x: number) => number>> = {
  ...EASINGS,
  linear: (x) => x,
  'back-out': (x) => 1 + 2.70158 * (x - 1) ** 3 + 1.70158 * (x - 1) ** 2,
}

export interface WordAnimation {
  type?: string
  durationS?: number
  dx?: number
  dy?: number
  easing?: string
  fromScale?: number
}

/**
 * Unknown types become a fade, and unknown easings take the default of the type. A negative
 * duration counts as 0, and the starting scale stays within 0.05 and 1.
 */
export function resolveTextInPreset(animation: WordAnimation | null | undefined) {
  const type = TEXT_IN_PRESETS.find((name) => name === animation?.type) ?? 'fade'
  const defaults = TEXT_IN_PRESET_DEFAULTS[type]
  const wanted = animation?.easing ?? ''
  return {
    type,
    durationS: Math.max(0, numberIn(animation?.durationS) ?? defaults.durationS),
    dx: numberIn(animation?.dx) ?? defaults.dx,
    dy: numberIn(animation?.dy) ?? defaults.dy,
    easing: Object.hasOwn(TEXT_IN_EASINGS, wanted) ? wanted : type === 'pop' ? 'back-out' : 'ease-out',
    fromScale: clamp(numberIn(animation?.fromScale) ?? 0.6, 0.05, 1),
  }
}

/**
 * Amount 0 is the starting pose and 1 the resting one. With an overshooting easing, an amount of
 * 1.1 takes a pop from 0.6 to a scale of 1.04.
 */
function textInPresetPose(preset: ReturnType<typeof resolveTextInPreset>, amount: number): CSSProperties {
  if (preset.type === 'pop')
    return { transform: `scale(${thousandths(preset.fromScale + (1 - preset.fromScale) * amount)})` }
  const x = thousandths(preset.dx * (1 - amount))
  const y = thousandths(preset.dy * (1 - amount))
  return x || y ? { transform: `translate(${x}px, ${y}px)` } : {}
}

/** How a word comes in, by the time since its start. Before that it only keeps its place. */
export function wordInStyle(sinceStart: number, animation: WordAnimation | null | undefined): CSSProperties {
  const preset = resolveTextInPreset(animation)
  if (sinceStart < 0) return { ...textInPresetPose(preset, 0), opacity: 0 }
  // Without a duration the word is there at once, and nothing is divided by zero.
  const progress = preset.durationS > 0 ? clamp01(sinceStart / preset.durationS) : 1
  if (progress >= 1) return {}
  // Easing shapes the pose only. Opacity follows the plain progress, and a pop is fully opaque
  // halfway.
  return {
    ...textInPresetPose(preset, TEXT_IN_EASINGS[preset.easing]!(progress)),
    opacity: preset.type === 'pop' ? Math.min(1, progress * 2) : progress,
  }
}
