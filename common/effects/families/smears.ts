import { select, slider } from '../parameters'
import { effectsOf } from '../shaded'

const { painted } = effectsOf('basic')

export const smearEffects = [
  painted({
    id: 'cc-radial-blur',
    displayName: 'Strahl- und Drehunschärfe',
    description: 'Verwischt das Bild auf einen Punkt zu oder um ihn herum',
    swatch: ['#818cf8', '#4338ca'],
    tags: ['blur', 'radial', 'unschärfe', 'zoom', 'spin', 'drehung', 'strahlen'],
    renderFn: 'applyCCRadialBlur',
    parameters: [
      select(
        'type',
        'Art',
        'zoom',
        [
          ['zoom', 'Strahlen'],
          ['spin', 'Drehung'],
        ],
        'Richtung, in die das Bild verwischt',
      ),
      slider('amount', 'Stärke', 10, [0, 100, 1], 'Länge der Spur', { unit: '%' }),
      slider('centerX', 'Mitte X', 50, [0, 100, 1], 'Waagerechte Lage des Punkts', { unit: '%' }),
      slider('centerY', 'Mitte Y', 50, [0, 100, 1], 'Senkrechte Lage des Punkts', { unit: '%' }),
    ],
  }),
  painted({
    id: 'cc-vector-blur',
    displayName: 'Konturunschärfe',
    description: 'Verwischt entlang der Konturen, wie mit dem Pinsel gemalt',
    swatch: ['#6d28d9', '#a78bfa'],
    tags: ['blur', 'vector', 'unschärfe', 'kontur', 'gemälde', 'pinsel'],
    renderFn: 'applyCCVectorBlur',
    parameters: [
      slider('amount', 'Stärke', 20, [0, 100, 1], 'Länge der Spur', { unit: 'px' }),
      slider('angle', 'Winkel', 0, [0, 360, 1], 'Drehung gegen die Kontur', { unit: '°' }),
      slider('ridgeSmoothing', 'Glättung', 3, [0, 30, 1], 'Glättet die Konturen, denen die Spur folgt', {
        unit: 'px',
      }),
    ],
  }),
]
