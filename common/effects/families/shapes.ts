import { select, slider } from '../parameters'
import { effectsOf } from '../shaded'

const { painted } = effectsOf('warp')

const corner = (name: string, label: string, x: number, y: number, [min, max]: [number, number]) => [
  slider(`${name}X`, `${label} X`, x, [min, max, 0.1], `Waagerechte Lage, ${label.toLowerCase()}`, {
    unit: '%',
  }),
  slider(`${name}Y`, `${label} Y`, y, [min, max, 0.1], `Senkrechte Lage, ${label.toLowerCase()}`, {
    unit: '%',
  }),
]

export const shapeEffects = [
  painted({
    id: 'corner-pin',
    displayName: 'Eckpunkte setzen',
    description: 'Setzt die Ecken des Bildes an vier Punkte, etwa auf einen Bildschirm im Raum',
    swatch: ['#0f766e', '#99f6e4'],
    tags: ['corner', 'pin', 'ecken', 'perspektive', 'bildschirm', 'einpassen'],
    parameters: [
      ...corner('topLeft', 'Oben links', 10, 10, [-100, 200]),
      ...corner('topRight', 'Oben rechts', 95, 0, [-100, 200]),
      ...corner('bottomRight', 'Unten rechts', 95, 100, [-100, 200]),
      ...corner('bottomLeft', 'Unten links', 10, 90, [-100, 200]),
    ],
  }),
  painted({
    id: 'power-pin',
    displayName: 'Viereck aufziehen',
    description: 'Zieht ein Viereck des Bildes, etwa ein abgefilmtes Blatt, über die ganze Fläche',
    swatch: ['#115e59', '#5eead4'],
    tags: ['pin', 'viereck', 'entzerren', 'begradigen', 'ausschnitt', 'perspektive'],
    renderFn: 'applyCCPowerPin',
    parameters: [
      ...corner('topLeft', 'Oben links', 10, 10, [0, 100]),
      ...corner('topRight', 'Oben rechts', 90, 0, [0, 100]),
      ...corner('botRight', 'Unten rechts', 90, 100, [0, 100]),
      ...corner('botLeft', 'Unten links', 10, 90, [0, 100]),
    ],
  }),
  painted({
    id: 'ripple-pulse',
    displayName: 'Wellenimpuls',
    category: 'distort',
    description: 'Kreiswellen, die von einem Punkt ausgehen und verebben',
    swatch: ['#0284c7', '#bae6fd'],
    tags: ['ripple', 'pulse', 'wellen', 'impuls', 'wasser', 'tropfen'],
    renderFn: 'applyCCRipplePulse',
    parameters: [
      slider('centerX', 'Mitte X', 50, [0, 100, 1], 'Waagerechte Lage des Punkts', { unit: '%' }),
      slider('centerY', 'Mitte Y', 50, [0, 100, 1], 'Senkrechte Lage des Punkts', { unit: '%' }),
      slider('amplitude', 'Höhe', 12, [-100, 100, 1], 'Höhe der Wellen', { unit: 'px' }),
      slider('wavelength', 'Wellenlänge', 80, [2, 400, 1], 'Abstand der Wellen', { unit: 'px' }),
      slider('phase', 'Phase', 0, [-3600, 3600, 1], 'Lässt die Wellen wandern', { unit: '°' }),
      slider('decay', 'Abklingen', 50, [0, 100, 1], 'Wie schnell die Wellen verebben', { unit: '%' }),
    ],
  }),
  painted({
    id: 'rise',
    displayName: 'Aufsteigende Wellen',
    description: 'Unruhige Wellen, die nach unten stärker werden',
    swatch: ['#ea580c', '#fde68a'],
    tags: ['rise', 'wellen', 'hitze', 'heat', 'unruhig', 'warp'],
    parameters: [
      slider('amount', 'Stärke', 50, [0, 200, 1], 'Höhe der Wellen', { unit: '%' }),
      slider('turbulence', 'Unruhe', 5, [0, 10, 0.1], 'Wie dicht die Wellen liegen'),
    ],
  }),
  painted({
    id: 'inflate',
    displayName: 'Aufblasen',
    description: 'Wölbt das ganze Bild nach vorn oder nach hinten',
    swatch: ['#be185d', '#fbcfe8'],
    tags: ['inflate', 'aufblasen', 'wölben', 'bulge', 'warp'],
    parameters: [slider('amount', 'Stärke', 50, [-100, 100, 1], 'Stärke der Wölbung', { unit: '%' })],
  }),
  painted({
    id: 'squeeze',
    displayName: 'Quetschen',
    description: 'Dehnt oder staucht die Mitte des Bildes',
    swatch: ['#7e22ce', '#e9d5ff'],
    tags: ['squeeze', 'quetschen', 'stauchen', 'dehnen', 'warp'],
    parameters: [
      slider('amount', 'Stärke', 50, [-90, 100, 1], 'Positive Werte dehnen, negative stauchen', {
        unit: '%',
      }),
      select(
        'axis',
        'Richtung',
        'horizontal',
        [
          ['horizontal', 'Horizontal'],
          ['vertical', 'Vertikal'],
        ],
        'Richtung, in die sich die Mitte dehnt',
      ),
    ],
  }),
]
