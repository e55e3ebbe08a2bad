/*
 * Holds the choices for properties that are picked from a list, each a stored value with the text
 * shown for it. Text and mask lists are fixed for a property, whereas those of shapes also depend
 * on the kind of item and are found through `shapeOptions`. The values are what documents and
 * other modules compare with, so only labels and titles can be reworded freely.
 */
import type { ShapeItemKind } from '@/common/graphics'
import { choicesOf as options } from '@/ui/shell/kit'
import type { ChoiceOption } from './types'

/**
 * Written out in full because some titles say more than their label.
 */
export const ALIGN_OPTIONS: readonly ChoiceOption[] = [
  { value: 'left', label: 'Links ausrichten', title: 'Links ausrichten' },
  { value: 'center', label: 'Zentrieren', title: 'Zentrieren' },
  { value: 'right', label: 'Rechts ausrichten', title: 'Rechts ausrichten' },
  { value: 'justifyLeft', label: 'Blocksatz links', title: 'Blocksatz, letzte Zeile links' },
  { value: 'justifyCenter', label: 'Blocksatz zentriert', title: 'Blocksatz, letzte Zeile zentriert' },
  { value: 'justifyRight', label: 'Blocksatz rechts', title: 'Blocksatz, letzte Zeile rechts' },
  { value: 'justifyAll', label: 'Blocksatz, alle Zeilen', title: 'Blocksatz, alle Zeilen' },
]

export const CAPS_OPTIONS = options({
  normal: 'Normal',
  allCaps: 'Großbuchstaben',
  smallCaps: 'Kapitälchen',
})

/**
 * Keyed by the name of the selector property. The value `index` of `units` is also what
 * `selectorFieldSpec` checks to choose the unit of start, end and offset.
 */
export const SELECTOR_OPTIONS: Readonly<Record<string, readonly ChoiceOption[]>> = {
  basedOn: options({
    characters: 'Zeichen',
    charactersExSpaces: 'Zeichen ohne Leerzeichen',
    words: 'Wörter',
    lines: 'Zeilen',
  }),
  mode: options({
    add: 'Addieren',
    subtract: 'Subtrahieren',
    intersect: 'Schnittmenge',
    min: 'Minimum',
    max: 'Maximum',
    difference: 'Differenz',
  }),
  shape: options({
    square: 'Rechteck',
    rampUp: 'Rampe aufwärts',
    rampDown: 'Rampe abwärts',
    triangle: 'Dreieck',
    round: 'Rund',
    smooth: 'Glatt',
  }),
  units: options({ percent: 'Prozent', index: 'Index' }),
}

/**
 * Differs from the selector modes: it has `none`, but neither `min` nor `max`.
 */
export const MASK_MODE_OPTIONS = options({
  add: 'Addieren',
  subtract: 'Subtrahieren',
  intersect: 'Schnittmenge',
  difference: 'Differenz',
  none: 'Keine',
})

/**
 * One list of choices for a property name, perhaps just for certain kinds of item.
 */
interface ShapeOptions {
  name: string
  /**
   * If left out, the list holds for every item, even one whose kind is null.
   */
  kinds?: readonly ShapeItemKind[]
  options: readonly ChoiceOption[]
}

/**
 * A name may occur several times as long as the kinds do not overlap, as with `mode` and `type`.
 * The first match wins, so an entry without kinds would hide later ones of the same name.
 */
const SHAPE_OPTIONS: readonly ShapeOptions[] = [
  { name: 'cap', options: options({ butt: 'Flach', round: 'Rund', square: 'Quadratisch' }) },
  { name: 'join', options: options({ miter: 'Gehrung', round: 'Rund', bevel: 'Abgeflacht' }) },
  { name: 'rule', options: options({ nonzero: 'Nicht-Null', evenodd: 'Gerade-Ungerade' }) },
  { name: 'composite', kinds: ['repeater'], options: options({ below: 'Unter', above: 'Über' }) },
  { name: 'points', kinds: ['zigzag', 'wiggle'], options: options({ corner: 'Ecke', smooth: 'Glatt' }) },
  {
    name: 'mode',
    kinds: ['trim'],
    options: options({ simultaneous: 'Gleichzeitig', individually: 'Einzeln' }),
  },
  {
    name: 'mode',
    kinds: ['merge'],
    options: options({
      add: 'Addieren',
      subtract: 'Subtrahieren',
      intersect: 'Schnittmenge',
      exclude: 'Schnittmenge ausschließen',
    }),
  },
  { name: 'type', kinds: ['star', 'polygon'], options: options({ star: 'Stern', polygon: 'Polygon' }) },
  { name: 'type', kinds: ['gfill', 'gstroke'], options: options({ linear: 'Linear', radial: 'Radial' }) },
]

/**
 * For `mode` of a `merge` the trim entry is passed over and the four merge choices are returned.
 * For `points` of a `star` nothing fits, and undefined says that there is no list to pick from. A
 * null kind matches only entries without kinds.
 */
export const shapeOptions = (kind: ShapeItemKind | null, name: string): readonly ChoiceOption[] | undefined =>
  SHAPE_OPTIONS.find((entry) => entry.name === name && (!entry.kinds || (kind && entry.kinds.includes(kind))))
    ?.options

/** Choices of the layer styles; blend modes have their own names. */
export const STYLE_OPTION_LABELS: Readonly<Record<string, string>> = {
  linear: 'Linear',
  radial: 'Radial',
  inner: 'Innen',
  outer: 'Außen',
  edge: 'Kante',
  center: 'Mitte',
  outside: 'Außen',
  inside: 'Innen',
}
