import { DRAWN_SHAPES } from './drawings'
import { ORNAMENTS } from './ornaments'
import { SIMPLE_SHAPES } from './simple'
import type { ShapePreset } from './types'

/** Ready-made shapes with their look and, for some, how they may move. */
export const SHAPE_PRESETS: readonly ShapePreset[] = [...SIMPLE_SHAPES, ...DRAWN_SHAPES, ...ORNAMENTS]

export const shapePresetOf = (id: unknown) => SHAPE_PRESETS.find((preset) => preset.id === id)

/** Properties of a shape clip that looks like a preset. */
export function shapePresetProps(preset: ShapePreset): Record<string, unknown> {
  const { shape, fill, stroke, trimPaths, repeater, modifiers, defaultProps } = preset
  const given = Object.entries({ shape, fill, stroke, trimPaths, repeater, modifiers }).filter(
    ([, value]) => value !== undefined,
  )
  return structuredClone({
    ...defaultProps,
    ...Object.fromEntries(given),
    ...(trimPaths && { trimPathsArray: [trimPaths] }),
  })
}

export { PLACED } from './build'
export { gearPathData } from './paths'
export type * from './types'
