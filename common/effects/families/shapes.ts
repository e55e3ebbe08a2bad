/*
 * Declares effects that bend, stretch or pin the picture to new positions. The two four-point
 * effects get their parameters from a local helper, which turns each corner into a pair of sliders
 * that is spread into the list; the others state theirs directly. As elsewhere, the entries are
 * data and the drawing happens in the render functions.
 */
import { DIRECTIONS, select, slider } from '../parameters'
import { effectsOf, percent, pixels } from '../shaded'

const { painted } = effectsOf('warp')

/**
 * Turns one corner into two percent sliders sharing a range. corner('topLeft', 'Oben links', 10,
 * 10, [-100, 200]) yields topLeftX and topLeftY, both at 10 and labelled "Oben links X" and "Oben
 * links Y".
 */
const corner = <Name extends string>(
  name: Name,
  label: string,
  x: number,
  y: number,
  range: [number, number],
) => {
  // The as const keeps the joined name a literal type such as 'topLeftX' instead of plain string.
  // The step of 0.1 is added to the range here, so callers pass only the two limits.
  const place = <Axis extends 'X' | 'Y'>(axis: Axis, value: number, way: string) =>
    slider(
      `${name}${axis}` as const,
      `${label} ${axis}`,
      value,
      [...range, 0.1],
      `${way} Lage, ${label.toLowerCase()}`,
      '%',
    )
  // Horizontal comes first, then vertical, and spreading keeps that order in the parameter list.
  return [place('X', x, 'Waagerechte'), place('Y', y, 'Senkrechte')]
}

/**
 * corner-pin lets corners leave the frame by a full width or height, while power-pin picks points
 * inside it, hence 0 to 100. Their lower corners are named differently, bottomRight against
 * botRight, so values do not carry over by name. The pulse height is capped at a seventh of the
 * wavelength: 80 px allows about 11.4, and the full default of 12 needs at least 84. squeeze stops
 * at -90, short of a complete collapse.
 */
export const shapeEffects = [
  painted('corner-pin', 'Eckpunkte setzen', ['#0f766e', '#99f6e4'], {
    description: 'Setzt die Ecken des Bildes an vier Punkte, etwa auf einen Bildschirm im Raum',
    tags: ['corner', 'pin', 'ecken', 'perspektive', 'bildschirm', 'einpassen'],
    parameters: [
      ...corner('topLeft', 'Oben links', 10, 10, [-100, 200]),
      ...corner('topRight', 'Oben rechts', 95, 0, [-100, 200]),
      ...corner('bottomRight', 'Unten rechts', 95, 100, [-100, 200]),
      ...corner('bottomLeft', 'Unten links', 10, 90, [-100, 200]),
    ],
  }),
  painted('power-pin', 'Viereck aufziehen', ['#115e59', '#5eead4'], {
    description: 'Zieht ein Viereck des Bildes, etwa ein abgefilmtes Blatt, über die ganze Fläche',
    tags: ['pin', 'viereck', 'entzerren', 'begradigen', 'ausschnitt', 'perspektive'],
    renderFn: 'applyCCPowerPin',
    parameters: [
      ...corner('topLeft', 'Oben links', 10, 10, [0, 100]),
      ...corner('topRight', 'Oben rechts', 90, 0, [0, 100]),
      ...corner('botRight', 'Unten rechts', 90, 100, [0, 100]),
      ...corner('botLeft', 'Unten links', 10, 90, [0, 100]),
    ],
  }),
  painted('ripple-pulse', 'Wellenimpuls', ['#0284c7', '#bae6fd'], {
    category: 'distort',
    description: 'Kreiswellen, die von einem Punkt ausgehen und verebben',
    tags: ['ripple', 'pulse', 'wellen', 'impuls', 'wasser', 'tropfen'],
    renderFn: 'applyCCRipplePulse',
    parameters: [
      percent('centerX', 'Mitte X', 50, 'Waagerechte Lage des Punkts'),
      percent('centerY', 'Mitte Y', 50, 'Senkrechte Lage des Punkts'),
      pixels('amplitude', 'Höhe', 12, [-100, 100], 'Höhe der Wellen, bis zu einem Siebtel ihrer Länge'),
      pixels('wavelength', 'Wellenlänge', 80, [2, 400], 'Abstand der Wellen'),
      slider('phase', 'Phase', 0, [-3600, 3600, 1], 'Lässt die Wellen wandern', '°'),
      percent('decay', 'Abklingen', 50, 'Wie schnell die Wellen verebben'),
    ],
  }),
  painted('rise', 'Aufsteigende Wellen', ['#ea580c', '#fde68a'], {
    description: 'Unruhige Wellen, die nach unten stärker werden',
    tags: ['rise', 'wellen', 'hitze', 'heat', 'unruhig', 'warp'],
    parameters: [
      slider('amount', 'Stärke', 50, [0, 200, 1], 'Höhe der Wellen', '%'),
      slider('turbulence', 'Unruhe', 5, [0, 10, 0.1], 'Wie dicht die Wellen liegen'),
    ],
  }),
  painted('inflate', 'Aufblasen', ['#be185d', '#fbcfe8'], {
    description: 'Wölbt das ganze Bild nach vorn oder nach hinten',
    tags: ['inflate', 'aufblasen', 'wölben', 'bulge', 'warp'],
    parameters: [percent('amount', 'Stärke', 50, 'Stärke der Wölbung', -100)],
  }),
  painted('squeeze', 'Quetschen', ['#7e22ce', '#e9d5ff'], {
    description: 'Dehnt oder staucht die Mitte des Bildes',
    tags: ['squeeze', 'quetschen', 'stauchen', 'dehnen', 'warp'],
    parameters: [
      percent('amount', 'Stärke', 50, 'Positive Werte dehnen, negative stauchen', -90),
      select('axis', 'Richtung', 'horizontal', 'Richtung, in die sich die Mitte dehnt', DIRECTIONS),
    ],
  }),
]
