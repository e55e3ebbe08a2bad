/*
 * Holds the ready-made settings for some effects, written as short tuples and expanded once, on
 * loading, into preset objects. `builtInEffectPresets` then picks those of one effect.
 */
import type { EffectParamPreset } from './types'

/**
 * `effectId` and the keys of `params` have to match an effect and its parameter names; the types
 * accept any string, so a typo shows up only at run time. The ids are written by hand and nothing
 * checks that they are unique.
 */
const presets: [id: string, name: string, effectId: string, params: Record<string, number>][] = [
  ['blur-soft', 'Sanfte Unschärfe', 'blur', { radius: 3 }],
  ['blur-medium', 'Mittlere Unschärfe', 'blur', { radius: 10 }],
  ['blur-strong', 'Starke Unschärfe', 'blur', { radius: 25 }],
  [
    'vignette-subtle',
    'Dezente Vignette',
    'vignette',
    { amount: 30, midpoint: 60, roundness: 50, feather: 70 },
  ],
  [
    'vignette-dramatic',
    'Dramatische Vignette',
    'vignette',
    { amount: 80, midpoint: 40, roundness: 30, feather: 100 },
  ],
  ['color-vintage', 'Vintage', 'brightnessContrast', { brightness: -10, contrast: 15 }],
  ['color-pop', 'Farbknall', 'saturation', { saturation: 40 }],
  ['color-desaturated', 'Entsättigt', 'saturation', { saturation: -60 }],
  [
    'glitch-subtle',
    'Subtiler Glitch',
    'glitchScanlines',
    { intensity: 20, scanlineGap: 3, scanlineOpacity: 60, displacement: 60, rgbSplit: 15 },
  ],
  [
    'glitch-heavy',
    'Schwerer Glitch',
    'glitchScanlines',
    { intensity: 80, scanlineGap: 2, scanlineOpacity: 50, displacement: 30, rgbSplit: 15 },
  ],
  [
    'chromatic-subtle',
    'Subtile Aberration',
    'chromaticAberration',
    { offsetX: 2, offsetY: 0, intensity: 100 },
  ],
  [
    'chromatic-strong',
    'Starke Aberration',
    'chromaticAberration',
    { offsetX: 8, offsetY: 3, intensity: 100 },
  ],
]

export const BUILT_IN_EFFECT_PRESETS: readonly EffectParamPreset[] = presets.map(
  ([id, name, effectId, params]) => ({ id, name, effectId, params, isBuiltIn: true }),
)

/**
 * Returns a new array in written order, three entries for `blur` and an empty one for an unknown
 * id. The preset objects themselves are shared, so callers must copy `params` before changing
 * them.
 */
export const builtInEffectPresets = (effectId: string): EffectParamPreset[] =>
  BUILT_IN_EFFECT_PRESETS.filter((preset) => preset.effectId === effectId)
