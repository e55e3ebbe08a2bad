/*
 * Declares the layer styles as one table, with the parameters, labels, units and defaults of each.
 * Small builders make the parameter records, the table is checked against their type, and both the
 * union of style names and the exported list are derived from it. The order of the table carries
 * meaning: the list keeps it, and layerStylesAt sorts by it to decide what is drawn first. A new
 * style therefore needs just one entry, put in the right place.
 */
import { BLEND_MODES } from '../model/blendModes'
import type { GraphicValue } from '../model/types'

export interface LayerStyleParam {
  name: string
  label: string
  /**
   * Becomes the start value of the property in makeStyleGroup, so its type also decides what the
   * property holds.
   */
  default: GraphicValue
  /** "%" and "°" for what they are, "switch" for 0 and 1; missing is pixels. */
  unit?: '%' | '°' | 'color' | 'option' | 'switch'
  /**
   * Filled in by the option builder alone; the other units leave it out.
   */
  options?: readonly string[]
}

interface LayerStyleDefinition {
  name: LayerStyleName
  label: string
  params: readonly LayerStyleParam[]
}

/**
 * Takes the unit first, so that one call gives a builder for each unit. Without a unit the key is
 * left out altogether, not set to undefined.
 */
const valueIn =
  (unit?: LayerStyleParam['unit']) =>
  (name: string, label: string, value: GraphicValue): LayerStyleParam => ({
    name,
    label,
    default: value,
    ...(unit && { unit }),
  })
const percent = valueIn('%')
const degrees = valueIn('°')
const pixels = valueIn()
const color = (value: string, name = 'color', label = 'Farbe') => valueIn('color')(name, label, value)
/**
 * The first option is the default, so reordering a list changes what new styles start with:
 * 'outside' for the position of a stroke, and the first entry of BLEND_MODES for a colour overlay.
 */
const option = (name: string, label: string, options: readonly string[]): LayerStyleParam => ({
  name,
  label,
  default: options[0]!,
  unit: 'option',
  options,
})

const opacity = (value: number) => percent('opacity', 'Deckkraft', value)
const size = (value: number) => pixels('size', 'Größe', value)
const distance = (value: number) => pixels('distance', 'Abstand', value)
const angle = (value: number) => degrees('angle', 'Winkel', value)

/** In the order in which users see them. */
const STYLES = {
  bevelEmboss: {
    label: 'Abgeflachte Kante und Relief',
    params: [
      option('style', 'Stil', ['inner', 'outer']),
      percent('depth', 'Tiefe', 100),
      size(7),
      angle(120),
      degrees('altitude', 'Höhe', 30),
      color('#ffffff', 'highlightColor', 'Lichtfarbe'),
      percent('highlightOpacity', 'Deckkraft des Lichts', 75),
      color('#000000', 'shadowColor', 'Schattenfarbe'),
      percent('shadowOpacity', 'Deckkraft des Schattens', 75),
    ],
  },
  stroke: {
    label: 'Kontur',
    params: [
      color('#ff0000'),
      size(3),
      opacity(100),
      option('position', 'Position', ['outside', 'center', 'inside']),
    ],
  },
  innerShadow: {
    label: 'Schatten nach innen',
    params: [
      color('#000000'),
      opacity(75),
      angle(120),
      distance(5),
      percent('choke', 'Unterfüllen', 0),
      size(5),
    ],
  },
  innerGlow: {
    label: 'Schein nach innen',
    params: [
      color('#ffffbe'),
      opacity(75),
      option('source', 'Quelle', ['edge', 'center']),
      percent('choke', 'Unterfüllen', 0),
      size(5),
    ],
  },
  satin: {
    label: 'Glanz',
    params: [
      color('#000000'),
      opacity(50),
      angle(19),
      distance(11),
      size(14),
      { name: 'invert', label: 'Umkehren', default: 1, unit: 'switch' },
    ],
  },
  colorOverlay: {
    label: 'Farbüberlagerung',
    params: [
      option(
        'blendMode',
        'Mischmodus',
        BLEND_MODES.map(({ id }) => id),
      ),
      color('#ff0000'),
      opacity(100),
    ],
  },
  gradientOverlay: {
    label: 'Verlaufsüberlagerung',
    params: [
      opacity(100),
      color('#000000', 'colorA', 'Erste Farbe'),
      color('#ffffff', 'colorB', 'Zweite Farbe'),
      option('type', 'Art', ['linear', 'radial']),
      angle(90),
    ],
  },
  outerGlow: {
    label: 'Schein nach außen',
    params: [color('#ffffbe'), opacity(75), percent('spread', 'Überfüllen', 0), size(5)],
  },
  dropShadow: {
    label: 'Schlagschatten',
    params: [
      color('#000000'),
      opacity(75),
      angle(120),
      distance(5),
      percent('spread', 'Überfüllen', 0),
      size(5),
    ],
  },
} satisfies Record<string, Omit<LayerStyleDefinition, 'name'>>

/**
 * Works as a union of exact names because the table uses satisfies; a Record annotation on STYLES
 * would widen it to string.
 */
export type LayerStyleName = keyof typeof STYLES

/**
 * Object.entries keeps the order in which the keys are written, so bevelEmboss comes first and
 * dropShadow last.
 */
export const LAYER_STYLE_DEFS: readonly LayerStyleDefinition[] = Object.entries(STYLES).map(
  ([name, style]) => ({ name: name as LayerStyleName, ...style }),
)
