/** Icons are line icons of the UI kit. */
export const EFFECT_CATEGORIES = [
  { id: 'basic', label: 'Basis', icon: 'sliders' },
  { id: 'color', label: 'Farbe', icon: 'palette' },
  { id: 'stylize', label: 'Stilisieren', icon: 'sparkles' },
  { id: 'distort', label: 'Verzerren', icon: 'waves' },
  { id: 'glitch', label: 'Glitch', icon: 'zap' },
  { id: 'atmosphere', label: 'Atmosphäre', icon: 'sun' },
  { id: 'warp', label: 'Verformen', icon: 'move' },
  { id: 'color-correction', label: 'Farbkorrektur', icon: 'sliders' },
  { id: 'generate', label: 'Generieren', icon: 'grid' },
  { id: 'transition', label: 'Übergang', icon: 'scissors' },
  { id: 'matte', label: 'Matte', icon: 'square' },
  { id: 'time', label: 'Zeit', icon: 'clock' },
  { id: 'keying', label: 'Keying', icon: 'key' },
  { id: 'channel', label: 'Kanal', icon: 'layers' },
  { id: 'simulation', label: 'Simulation', icon: 'box' },
  { id: 'expression-controls', label: 'Ausdruck-Steuerung', icon: 'variable' },
  { id: 'immersive', label: 'Immersiv (VR/360°)', icon: 'globe' },
] as const

/**
 * A union of the whole entries, not of their ids: `as const` keeps each `id`, `label` and `icon`
 * as literal text, and `[number]` picks what the tuple holds. An id alone is
 * `EffectCategory['id']`. A new entry in the array widens the type by itself; without `as const`
 * the ids would be plain strings.
 */
export type EffectCategory = (typeof EFFECT_CATEGORIES)[number]
