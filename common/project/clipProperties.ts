import { number, type PropertyRow, type PropertyUnit } from './propertyRows'

/** What belongs together: it is pasted as one, and offered where it has an effect. */
export type ClipPropertyGroup =
  | 'place'
  /** Of shapes alone. */
  | 'stretch'
  | 'shape'
  /** Of clips that stand in space. */
  | 'space'
  | 'light'
  | 'opacity'
  | 'sound'

export type ClipProperty = Extract<PropertyRow, { kind: 'number' }> & {
  group: ClipPropertyGroup
  /** A place on this side of the frame, which it keeps in a film of another format. */
  along?: 'width' | 'height'
}

const property = (
  group: ClipPropertyGroup,
  label: string,
  unit: PropertyUnit,
  initial: number,
  range: ClipProperty['range'],
  step?: number,
): ClipProperty => ({ ...number(label, unit, initial, range, step), group, moves: true })

/**
 * The numbers of a clip that can move over time, by the name under which `props` and `keyframes` hold them. Whoever
 * lists, names, resets or copies them reads this table.
 */
export const CLIP_PROPERTIES = {
  posX: { ...property('place', 'Position X', 'px', 0, [-6000, 6000]), along: 'width' },
  posY: { ...property('place', 'Position Y', 'px', 0, [-6000, 6000]), along: 'height' },
  scale: property('place', 'Skalierung', '%', 100, [0, 500]),
  rotation: property('place', 'Rotation', '°', 0, [-180, 180]),
  opacity: property('opacity', 'Deckkraft', '%', 100, [0, 100]),

  scaleX: property('stretch', 'Skalierung X', '%', 100, [0, 500]),
  scaleY: property('stretch', 'Skalierung Y', '%', 100, [0, 500]),
  anchorX: property('stretch', 'Anker X', 'px', 0, [-1000, 1000]),
  anchorY: property('stretch', 'Anker Y', 'px', 0, [-1000, 1000]),
  skew: property('stretch', 'Neigung', '°', 0, [-80, 80]),

  rotationX: property('space', 'Kippen', '°', 0, [-180, 180]),
  rotationY: property('space', 'Drehen', '°', 0, [-180, 180]),
  translateZ: property('space', 'Tiefe', 'px', 0, [-3000, 2000]),
  materialSpecular: property('light', 'Glanz', '%', 10, [0, 100]),
  reflectivity: property('light', 'Spiegelung', '%', 0, [0, 100]),
  roughness: property('light', 'Rauheit', '%', 0, [0, 100]),
  refractionIndex: property('light', 'Lichtbrechung', '', 1, [1, 3], 0.01),

  volume: { ...property('sound', 'Lautstärke', '%', 100, [0, 200]), at: 'audio.volume' },
  pan: { ...property('sound', 'Balance', '%', 0, [-100, 100]), at: 'audio.pan' },

  'trimPaths.start': property('shape', 'Linie: Anfang', '%', 0, [0, 100]),
  'trimPaths.end': property('shape', 'Linie: Ende', '%', 100, [0, 100]),
  'stroke.width': property('shape', 'Konturstärke', 'px', 2, [0, 100]),
  'shape.width': property('shape', 'Breite', 'px', 100, [0, 2000]),
  'shape.height': property('shape', 'Höhe', 'px', 100, [0, 2000]),
  'fill.opacity': property('shape', 'Deckkraft der Füllung', '%', 100, [0, 100]),
} satisfies Record<string, ClipProperty>

export type ClipPropertyName = keyof typeof CLIP_PROPERTIES

const TABLE: Readonly<Record<string, ClipProperty>> = CLIP_PROPERTIES

export const clipProperty = (name: string): ClipProperty | undefined =>
  Object.hasOwn(TABLE, name) ? TABLE[name] : undefined

export const clipPropertiesOf = (...groups: ClipPropertyGroup[]): ClipPropertyName[] =>
  (Object.keys(CLIP_PROPERTIES) as ClipPropertyName[]).filter((name) => groups.includes(TABLE[name]!.group))

/** The properties that are places on the frame, with the side along which they lie. */
export const FRAME_PLACES = Object.entries<ClipProperty>(CLIP_PROPERTIES).flatMap(([name, { along }]) =>
  along ? [{ name: name as ClipPropertyName, along }] : [],
)

/** The values of an untouched clip. */
export const initialClipProps = <Name extends ClipPropertyName>(names: readonly Name[]) =>
  Object.fromEntries(names.map((name) => [name, CLIP_PROPERTIES[name].initial])) as Record<Name, number>
