export interface ShapeTypeRow {
  name: string
  icon: string
}

/** The shapes that a clip can have. Whoever draws, writes or measures them has an entry for each. */
export const SHAPE_TYPES = {
  rectangle: { name: 'Rechteck', icon: 'rectangle' },
  ellipse: { name: 'Ellipse', icon: 'circle' },
  polygon: { name: 'Polygon', icon: 'hexagon' },
  star: { name: 'Stern', icon: 'star' },
  line: { name: 'Linie', icon: 'horizontal_rule' },
  path: { name: 'Pfad', icon: 'bezierCurve' },
} satisfies Record<string, ShapeTypeRow>

export type ShapeType = keyof typeof SHAPE_TYPES

export const isShapeType = (value: unknown): value is ShapeType =>
  typeof value === 'string' && Object.hasOwn(SHAPE_TYPES, value)
