import { clipReference, slider } from '../parameters'
import { effectsOf } from '../shaded'

const { drawn, painted } = effectsOf('basic')

export const blurEffects = [
  painted({
    id: 'directional-blur',
    displayName: 'Richtungsunschärfe',
    description: 'Erzeugt Unschärfe entlang einer bestimmten Richtung',
    swatch: ['#6366f1', '#a78bfa'],
    tags: ['blur', 'directional', 'richtung', 'unschärfe', 'motion'],
    parameters: [
      slider('angle', 'Winkel', 0, [0, 360, 1], 'Richtung der Unschärfe', { unit: '°' }),
      slider('distance', 'Distanz', 30, [0, 100, 1], 'Stärke der Unschärfe', { unit: 'px' }),
    ],
  }),
  painted({
    id: 'radial-blur',
    displayName: 'Radiale Unschärfe',
    description: 'Erzeugt kreisförmige Unschärfe um einen Mittelpunkt',
    swatch: ['#818cf8', '#6366f1'],
    tags: ['blur', 'radial', 'spin', 'unschärfe', 'kreis'],
    parameters: [
      slider('amount', 'Stärke', 40, [0, 100, 1], 'Unschärfe-Stärke'),
      slider('centerX', 'Mitte X', 50, [0, 100, 1], 'Horizontale Mitte', { unit: '%' }),
      slider('centerY', 'Mitte Y', 50, [0, 100, 1], 'Vertikale Mitte', { unit: '%' }),
    ],
  }),
  painted({
    id: 'zoom-blur',
    displayName: 'Zoom-Unschärfe',
    description: 'Erzeugt Zoom-Effekt-Unschärfe vom Mittelpunkt nach außen',
    swatch: ['#a78bfa', '#7c3aed'],
    tags: ['blur', 'zoom', 'unschärfe', 'radial', 'speed'],
    parameters: [
      slider('amount', 'Stärke', 20, [0, 100, 1], 'Zoom-Stärke'),
      slider('centerX', 'Mitte X', 50, [0, 100, 1], 'Horizontale Mitte', { unit: '%' }),
      slider('centerY', 'Mitte Y', 50, [0, 100, 1], 'Vertikale Mitte', { unit: '%' }),
    ],
  }),
  painted({
    id: 'compound-blur',
    displayName: 'Zusammengesetzte Unschärfe',
    description: 'Weichzeichner mit variabler Stärke basierend auf Luminanz',
    swatch: ['#c4b5fd', '#8b5cf6'],
    tags: ['blur', 'compound', 'zusammengesetzt', 'unschärfe', 'variable'],
    parameters: [
      slider('maxBlur', 'Max. Unschärfe', 20, [0, 50, 1], 'Maximale Unschärfe-Stärke', { unit: 'px' }),
    ],
  }),
  painted({
    id: 'fast-box-blur',
    displayName: 'Schnelle Box-Unschärfe',
    description: 'Schneller Box-Weichzeichner mit mehreren Iterationen',
    swatch: ['#7c3aed', '#6d28d9'],
    tags: ['blur', 'box', 'fast', 'schnell', 'unschärfe'],
    parameters: [
      slider('radius', 'Radius', 10, [0, 50, 1], 'Unschärfe-Radius', { unit: 'px' }),
      slider('iterations', 'Iterationen', 3, [1, 5, 1], 'Anzahl der Durchläufe', { keyframeable: false }),
    ],
  }),
  drawn({
    id: 'camera-lens-blur',
    displayName: 'Kamera-Objektiv-Unschärfe',
    description: 'Realistischer Objektiv-Weichzeichner mit Blendenform und Tiefenkarte',
    swatch: ['#4f46e5', '#3730a3'],
    tags: ['blur', 'camera', 'lens', 'objektiv', 'bokeh', 'depth', 'kamera'],
    parameters: [
      slider('radius', 'Radius', 12, [0, 30, 1], 'Unschärfe-Radius', { unit: 'px' }),
      slider('bladeCount', 'Blendenlamellen', 6, [5, 8, 1], 'Anzahl der Blendenlamellen', {
        keyframeable: false,
      }),
      slider('irisRoundness', 'Rundheit', 0, [0, 100, 1], 'Iris roundness (0=polygon, 100=circle)', {
        unit: '%',
        keyframeable: false,
      }),
      slider('gain', 'Verstärkung', 0, [0, 100, 1], 'Highlight-Verstärkung', { unit: '%' }),
      slider('threshold', 'Schwellenwert', 0, [0, 255, 1], 'Specular highlight threshold'),
      clipReference('blurMap', 'Blur Map', 'Depth/blur map layer (grayscale controls blur radius)'),
    ],
  }),
  drawn({
    id: 'tilt-shift',
    displayName: 'Tilt-Shift / Miniatur',
    description: 'Gradueller Fokus-Effekt für Miniatur-Ästhetik',
    swatch: ['#7c3aed', '#6d28d9'],
    tags: ['blur', 'tilt', 'shift', 'miniature', 'miniatur', 'focus', 'selective', 'gradient'],
    parameters: [
      slider('blurAmount', 'Unschärfe', 30, [0, 100, 1], 'Maximum blur in outer zone', { unit: 'px' }),
      slider('centerY', 'Zentrum Y', 50, [0, 100, 1], 'Center of sharp zone', { unit: '%' }),
      slider('angle', 'Winkel', 0, [0, 360, 1], 'Tilt angle of focus band', { unit: '°' }),
      slider('bandWidth', 'Bandbreite', 20, [0, 100, 1], 'Half-width of sharp zone', { unit: '%' }),
      slider('feather', 'Weichheit', 30, [0, 100, 1], 'Transition softness', { unit: '%' }),
      slider('highlight', 'Highlight', 0, [0, 100, 1], 'Bokeh highlight boost in blurred areas', {
        unit: '%',
      }),
    ],
  }),
  painted({
    id: 'vector-blur',
    displayName: 'Vektor-Unschärfe',
    description: 'CC Vector Blur – Unschärfe entlang berechneter Vektoren',
    swatch: ['#5b21b6', '#4c1d95'],
    tags: ['blur', 'vector', 'vektor', 'unschärfe', 'cc', 'motion'],
    parameters: [
      slider('amount', 'Stärke', 30, [0, 100, 1], 'Unschärfe-Stärke'),
      slider('angle', 'Winkel', 0, [0, 360, 1], 'Vektor-Richtung', { unit: '°' }),
    ],
  }),
]
