/*
 * Defines which items a shape layer can contain, with the label, family and starting values of
 * each kind. The kind type is taken from the keys of the table, so an entry added there is at once
 * known to the type, to the check for kinds and to makeShapeItem. Value sets shared by several
 * kinds are spread into their entries. Labels of values live in a separate list that serves all
 * kinds.
 */
import type { GraphicValue } from '../model/types'

/** Each kind has one family; menus show them apart. */
export type ShapeItemFamily = 'shape' | 'paint' | 'operator'

export const SHAPE_FAMILY_LABELS: Readonly<Record<ShapeItemFamily, string>> = {
  shape: 'Formen',
  paint: 'Füllungen',
  operator: 'Operatoren',
}

type Parameters = Readonly<Record<string, GraphicValue>>

interface ShapeKindDefinition {
  label: string
  family: ShapeItemFamily
  /** Their values in a new item, in the order in which it stores them. */
  params: Parameters
  /**
   * Kinds that have these get a nested "transform" group in a new item; the others get none.
   */
  transform?: Parameters
}

/**
 * Also the base of the gradient fill, so a value added here appears in both kinds. The same goes
 * for stroke and the gradient stroke.
 */
const fill: Parameters = { color: '#ffffff', opacity: 100, rule: 'nonzero' }

/**
 * The dashes are a list written as text, "[]" being the empty one.
 */
const stroke: Parameters = {
  color: '#000000',
  opacity: 100,
  width: 2,
  cap: 'butt',
  join: 'miter',
  miterLimit: 4,
  dashes: '[]',
  dashOffset: 0,
  taperStart: 0,
  taperEnd: 0,
  taperStartWidth: 0,
  taperEndWidth: 0,
  taperEase: 0,
}

/**
 * Stops are objects, and a list of objects is no value that isValue in presets/read.ts accepts. As
 * JSON text they pass as a string. Offsets run from 0 to 1, opacity from 0 to 100.
 */
const NEW_STOPS = JSON.stringify([
  { offset: 0, color: '#ffffff', opacity: 100 },
  { offset: 1, color: '#000000', opacity: 100 },
])

/**
 * The line from start to end is 100 long, with the origin in its middle.
 */
const gradient: Parameters = {
  type: 'linear',
  start: [-50, 0],
  end: [50, 0],
  highlightLength: 0,
  highlightAngle: 0,
  stops: NEW_STOPS,
}

/**
 * Stands in a new path item until a real path is given, as buildShapeContents does through its
 * params.
 */
const EMPTY_PATH: GraphicValue = { vertices: [], inTangents: [], outTangents: [], closed: true }

/**
 * Spread into star and polygon alike, so both store the same leaves, a polygon its inner radius
 * too. They differ only in type and number of points.
 */
const ring: Parameters = { outer: 50, inner: 25, outerRoundness: 0, innerRoundness: 0, rotation: 0 }

/**
 * Neutral values: a new group shows its items unmoved, at full size and fully opaque. Scale and
 * opacity are percents, so 100 means unchanged.
 */
export const GROUP_TRANSFORM: Parameters = {
  anchor: [0, 0],
  position: [0, 0],
  scale: [100, 100],
  skew: 0,
  skewAxis: 0,
  rotation: 0,
  opacity: 100,
}

/**
 * Not neutral, unlike that of a group: the position already holds a step of 100 to the side. It
 * has two opacities, for start and end, in place of one, and no skew.
 */
const repeaterTransform: Parameters = {
  anchor: [0, 0],
  position: [100, 0],
  scale: [100, 100],
  rotation: 0,
  startOpacity: 100,
  endOpacity: 100,
}

/**
 * Takes the family first, so that the three makers below fix it once for their entries. The
 * transform key is left out entirely when there is none.
 */
const item =
  (family: ShapeItemFamily) =>
  (label: string, params: Parameters, transform?: Parameters): ShapeKindDefinition => ({
    label,
    family,
    params,
    ...(transform && { transform }),
  })
const shape = item('shape')
const paint = item('paint')
const operator = item('operator')

/**
 * Has no type annotation on purpose of the keys: a Record<string, …> here would widen
 * ShapeItemKind to any string. The order of the params matters, since makeShapeItem creates the
 * leaves in it; for the gradient fill, color, opacity and rule come before the gradient's own.
 */
const KINDS = {
  group: shape('Gruppe', {}, GROUP_TRANSFORM),
  rect: shape('Rechteck', { size: [100, 100], position: [0, 0], roundness: 0 }),
  ellipse: shape('Ellipse', { size: [100, 100], position: [0, 0] }),
  star: shape('Stern', { type: 'star', points: 5, ...ring, position: [0, 0] }),
  polygon: shape('Polygon', { type: 'polygon', points: 6, ...ring, position: [0, 0] }),
  path: shape('Pfad', { path: EMPTY_PATH }),
  fill: paint('Fläche', fill),
  stroke: paint('Kontur', stroke),
  gfill: paint('Verlaufsfläche', { ...fill, ...gradient }),
  gstroke: paint('Verlaufskontur', { ...stroke, ...gradient }),
  trim: operator('Pfade trimmen', { start: 0, end: 100, offset: 0, mode: 'simultaneous' }),
  offset: operator('Pfade verschieben', { amount: 10, join: 'miter', miterLimit: 4 }),
  pucker: operator('Zusammenziehen und aufblasen', { amount: 0 }),
  roundCorners: operator('Ecken abrunden', { radius: 10 }),
  zigzag: operator('Zickzack', { size: 10, ridges: 5, points: 'corner' }),
  twist: operator('Verdrehen', { angle: 0, center: [0, 0] }),
  wiggle: operator('Pfade bewegen', {
    size: 10,
    detail: 5,
    points: 'corner',
    wigglesPerSecond: 2,
    correlation: 50,
    temporalPhase: 0,
    spatialPhase: 0,
    seed: 0,
  }),
  merge: operator('Pfade zusammenfügen', { mode: 'add' }),
  repeater: operator('Wiederholung', { copies: 3, offset: 0, composite: 'below' }, repeaterTransform),
}

export type ShapeItemKind = keyof typeof KINDS

/** Everything that the contents of a shape layer can be made of. */
export const SHAPE_KINDS: Readonly<Record<ShapeItemKind, ShapeKindDefinition>> = KINDS

/**
 * Asks for own keys only, so that inherited names such as "toString" don't pass as kinds.
 */
export const isShapeItemKind = (value: unknown): value is ShapeItemKind =>
  typeof value === 'string' && Object.hasOwn(SHAPE_KINDS, value)

/** Kinds whose outline can be turned into a free path. */
export const PATH_CONVERTIBLE_KINDS: readonly ShapeItemKind[] = ['rect', 'ellipse', 'star', 'polygon']

/**
 * Looked up by the bare name, whatever the kind: "size" reads the same for a rectangle and a
 * zigzag, and "offset" for a trim and a repeater. A new wording here changes all of them.
 */
const PARAM_LABELS: Readonly<Record<string, string>> = {
  size: 'Größe',
  position: 'Position',
  roundness: 'Rundheit',
  type: 'Typ',
  points: 'Punkte',
  outer: 'Äußerer Radius',
  inner: 'Innerer Radius',
  outerRoundness: 'Äußere Rundheit',
  innerRoundness: 'Innere Rundheit',
  rotation: 'Drehung',
  path: 'Pfad',
  color: 'Farbe',
  opacity: 'Deckkraft',
  rule: 'Füllregel',
  width: 'Breite',
  cap: 'Linienende',
  join: 'Linienecke',
  miterLimit: 'Gehrungsgrenze',
  dashes: 'Striche',
  dashOffset: 'Strichversatz',
  taperStart: 'Verjüngung am Anfang',
  taperEnd: 'Verjüngung am Ende',
  taperStartWidth: 'Breite am Anfang',
  taperEndWidth: 'Breite am Ende',
  taperEase: 'Weichheit der Verjüngung',
  start: 'Anfang',
  end: 'Ende',
  highlightLength: 'Länge des Glanzpunkts',
  highlightAngle: 'Winkel des Glanzpunkts',
  stops: 'Farben',
  offset: 'Versatz',
  mode: 'Modus',
  amount: 'Betrag',
  radius: 'Radius',
  ridges: 'Zacken',
  angle: 'Winkel',
  center: 'Mitte',
  detail: 'Details',
  wigglesPerSecond: 'Bewegungen pro Sekunde',
  correlation: 'Zusammenhang',
  temporalPhase: 'Zeitliche Phase',
  spatialPhase: 'Räumliche Phase',
  seed: 'Zufallswert',
  copies: 'Kopien',
  composite: 'Reihenfolge',
  anchor: 'Ankerpunkt',
  scale: 'Skalierung',
  skew: 'Neigung',
  skewAxis: 'Neigungsachse',
  startOpacity: 'Anfangsdeckkraft',
  endOpacity: 'Enddeckkraft',
}

/**
 * A name without an entry is shown as it is, so a new parameter works before it has a label.
 */
export const shapeParamLabel = (name: string): string => PARAM_LABELS[name] ?? name
