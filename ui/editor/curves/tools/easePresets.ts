/*
 * Holds the built-in ease curves and keeps people's own in the browser's local storage. Both have
 * the same shape, so that a picker can join them into one list. Each change reads the stored list,
 * alters it and writes it back whole.
 */
import { storedList } from '@/common/basics'
import type { BezierHandles } from '@/common/project'

export type EasePreset = Required<BezierHandles> & { name: string; category: string }

/**
 * The four numbers are outX, outY, inX, inY. Each x lies within 0 to 1, but a y may leave it: 1.56
 * in `Bounce Out` carries the curve past its target before it settles.
 */
const CURVES: Record<string, Record<string, [number, number, number, number]>> = {
  Smooth: {
    'Smooth Start': [0.4, 0, 1, 1],
    'Smooth Stop': [0, 0, 0.6, 1],
    'Smooth Step': [0.4, 0, 0.6, 1],
    Gentle: [0.25, 0.1, 0.25, 1],
    'Quick In Out': [0.65, 0, 0.35, 1],
  },
  Bounce: {
    'Bounce Out': [0.34, 1.56, 0.64, 1],
    'Bounce In': [0.36, 0, 0.66, -0.56],
    'Bounce Both': [0.68, -0.55, 0.27, 1.55],
  },
  Elastic: {
    'Elastic Out': [0.16, 1.11, 0.3, 1],
    'Elastic In': [0.7, 0, 0.84, -0.11],
    Spring: [0.175, 0.885, 0.32, 1.275],
    'Rubber Band': [0.2, 1.3, 0.4, 1],
  },
  Exponential: {
    'Expo In': [0.95, 0.05, 0.795, 0.035],
    'Expo Out': [0.19, 1, 0.22, 1],
    'Expo In Out': [1, 0, 0, 1],
    'Circ In': [0.6, 0.04, 0.98, 0.335],
    'Circ Out': [0.075, 0.82, 0.165, 1],
  },
  Back: {
    'Back In': [0.6, -0.28, 0.735, 0.045],
    'Back Out': [0.175, 0.885, 0.32, 1.275],
    'Back In Out': [0.68, -0.55, 0.265, 1.55],
    Overshoot: [0.25, 1.6, 0.5, 1],
    Anticipate: [0.8, -0.4, 0.2, 1],
  },
  Steps: {
    Snap: [0, 1, 1, 1],
    'Quick Start': [0.1, 0.9, 1, 1],
    'Delayed Start': [0, 0, 0.9, 0.1],
  },
}

/**
 * `Custom` has no curves above; it is the category that saving gives to stored presets.
 */
export const EASE_PRESET_CATEGORIES: readonly string[] = [...Object.keys(CURVES), 'Custom']

export const EASE_PRESETS: readonly EasePreset[] = Object.entries(CURVES).flatMap(([category, curves]) =>
  Object.entries(curves).map(([name, [outX, outY, inX, inY]]) => ({ name, category, outX, outY, inX, inY })),
)

const STORAGE_KEY = 'zerquilling-ease-presets'

/**
 * The name is tested first, so a stored null fails before its numbers are read. `Number.isFinite`
 * converts nothing: a handle stored as the text "0.4" is turned down.
 */
const isPreset = (value: unknown): value is EasePreset => {
  const preset = value as EasePreset | null
  return (
    typeof preset?.name === 'string' &&
    [preset.outX, preset.outY, preset.inX, preset.inY].every((part) => Number.isFinite(part))
  )
}

/**
 * Entries that fail the test are left out here, and so vanish from storage at the next save or
 * delete.
 */
export const loadCustomEasePresets = (): EasePreset[] => storedList(STORAGE_KEY).filter(isPreset)

const keep = (presets: EasePreset[]) => localStorage.setItem(STORAGE_KEY, JSON.stringify(presets))

/**
 * Adds at the end without looking for an equal name; deleting by that name then removes both.
 */
export const saveCustomEasePreset = (preset: EasePreset) =>
  keep([...loadCustomEasePresets(), { ...preset, category: 'Custom' }])

export const deleteCustomEasePreset = (name: string) =>
  keep(loadCustomEasePresets().filter((preset) => preset.name !== name))
