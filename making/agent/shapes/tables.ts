/*
 * Turns the words a model writes about shapes into the editor's own names, and says which
 * properties of a shape can move. The kinds and blend modes are read from the keys of the
 * project's tables, so they follow those. A property name goes through moveNamed to a key of
 * SHAPE_ANIMATION_PROPS, whose list names the keyframes to write; scale, for one, stands for two.
 */
import { byWord, lookUp } from '@/common/basics'
import { shapeClipPropKeys } from '@/common/graphics'
import { BLEND_MODES, SHAPE_TYPES, type ShapeType } from '@/common/project'

export const SHAPE_KINDS = Object.keys(SHAPE_TYPES) as ShapeType[]
export type ShapeKind = ShapeType

/** Words that models use for them. */
export const SHAPE_KIND_ALIASES: Readonly<Record<string, ShapeKind>> = {
  ...byWord({
    rectangle: 'rectangle rect square box roundedrect panel rechteck quadrat',
    ellipse: 'ellipse circle oval kreis',
    star: 'star stern',
    polygon: 'polygon triangle vieleck',
    line: 'line linie',
    path: 'path pfad',
  }),
  'rounded rectangle': 'rectangle',
}

export const SHAPE_DEFAULT_FILLS: Readonly<Record<ShapeKind, string>> = {
  rectangle: '#ffffff',
  ellipse: '#00ffd5',
  star: '#ffc107',
  polygon: '#4caf50',
  line: 'none',
  path: '#e91e63',
}

export const SHAPE_EASINGS = ['linear', 'ease-in', 'ease-out', 'ease-in-out', 'hold'] as const

const keys = shapeClipPropKeys()

/** What can move, and where a shape clip keeps its keyframes. */
export const SHAPE_ANIMATION_PROPS = {
  x: [keys.posX],
  y: [keys.posY],
  scale: [keys.scaleX, keys.scaleY],
  rotation: [keys.rotation],
  opacity: [keys.opacity],
  width: [keys.width],
  height: [keys.height],
  strokeWidth: [keys.strokeWidth],
  trimEnd: [keys.trimEnd],
  /** Of a graphic's layers alone. */
  blur: [],
} as const satisfies Record<string, readonly string[]>

export type MoveProperty = keyof typeof SHAPE_ANIMATION_PROPS

export const SHAPE_PROPERTY_ALIASES = byWord({
  x: 'posX',
  y: 'posY',
  scale: 'size zoom skalierung',
  rotation: 'rot rotate drehung',
  opacity: 'op alpha deckkraft',
  width: 'w breite',
  height: 'h höhe',
  strokeWidth: 'sw stroke_width',
})

/**
 * A name without an alias comes back as it was, and the cast checks nothing: 'rotate' becomes
 * rotation, while 'volume' stays 'volume'. Callers have to compare the result with the names they
 * take.
 */
export const moveNamed = (field: string) => lookUp(SHAPE_PROPERTY_ALIASES, field) ?? (field as MoveProperty)

export const SHAPE_BLEND_MODES = Object.keys(BLEND_MODES)
