import { DRAWN_SHAPES } from './drawings'
import { ORNAMENTS } from './ornaments'
import { SIMPLE_SHAPES } from './simple'
import type { ShapePreset } from './types'

/** Ready-made shapes with their look and, for some, how they may move. */
export const SHAPE_PRESETS: readonly ShapePreset[] = [...SIMPLE_SHAPES, ...DRAWN_SHAPES, ...ORNAMENTS]

/** The presets that have every word of a query in their texts, also one that means several. */
export function searchShapePresets(query: string): readonly ShapePreset[] {
  const words = query.toLowerCase().split(/\s+/).filter(Boolean)
  return SHAPE_PRESETS.filter(({ name, german, description }) => {
    const text = `${name} ${description} ${german}`.toLowerCase()
    return words.every((word) => text.includes(word.replace(/(?<=.{4})(en|e|n)$/, '')))
  })
}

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
