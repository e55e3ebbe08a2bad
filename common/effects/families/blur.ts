/*
 * Lists the blur effects with the controls they offer, from plain directional blur to lens and
 * tilt-shift simulation. Entries are assembled at load time by two builders that take the same
 * arguments: an id, a label, two colours and an object with description, tags and parameters. The
 * parameter helpers put name, label, starting value and range in a fixed order, so a swapped
 * argument changes what the control means.
 */
import { clipReference, slider, still } from '../parameters'
import { degrees, effectsOf, percent, pixels } from '../shaded'

/**
 * Camera lens blur and tilt-shift go through drawn, the other six through painted. The string
 * 'basic' is also what the depth-of-field entry in the depth family sets as its own category.
 */
const { drawn, painted } = effectsOf('basic')

/**
 * Radial and zoom blur keep their centre as two percentages, centerX and centerY, so the middle is
 * 50 here and not the 0.5 of a point parameter. In tilt-shift, bandWidth is described as half the
 * sharp zone: 20 around a centre of 50 keeps 30 to 70 sharp, a zone 40 wide. The lens blur mixes
 * scales, with gain in percent and threshold from 0 to 255. Its blurMap refers to another clip and
 * takes no starting value. Iterations, blade count and iris roundness are wrapped in still, and
 * the radius beside them is not.
 */
export const blurEffects = [
  painted('directional-blur', 'Richtungsunschärfe', ['#6366f1', '#a78bfa'], {
    description: 'Erzeugt Unschärfe entlang einer bestimmten Richtung',
    tags: ['blur', 'directional', 'richtung', 'unschärfe', 'motion'],
    parameters: [
      degrees('angle', 'Winkel', 0, 'Richtung der Unschärfe'),
      pixels('distance', 'Distanz', 30, [0, 100], 'Stärke der Unschärfe'),
    ],
  }),
  painted('radial-blur', 'Radiale Unschärfe', ['#818cf8', '#6366f1'], {
    description: 'Erzeugt kreisförmige Unschärfe um einen Mittelpunkt',
    tags: ['blur', 'radial', 'spin', 'unschärfe', 'kreis'],
    parameters: [
      slider('amount', 'Stärke', 40, [0, 100, 1], 'Unschärfe-Stärke'),
      percent('centerX', 'Mitte X', 50, 'Horizontale Mitte'),
      percent('centerY', 'Mitte Y', 50, 'Vertikale Mitte'),
    ],
  }),
  painted('zoom-blur', 'Zoom-Unschärfe', ['#a78bfa', '#7c3aed'], {
    description: 'Erzeugt Zoom-Effekt-Unschärfe vom Mittelpunkt nach außen',
    tags: ['blur', 'zoom', 'unschärfe', 'radial', 'speed'],
    parameters: [
      slider('amount', 'Stärke', 20, [0, 100, 1], 'Zoom-Stärke'),
      percent('centerX', 'Mitte X', 50, 'Horizontale Mitte'),
      percent('centerY', 'Mitte Y', 50, 'Vertikale Mitte'),
    ],
  }),
  painted('compound-blur', 'Zusammengesetzte Unschärfe', ['#c4b5fd', '#8b5cf6'], {
    description: 'Weichzeichner mit variabler Stärke basierend auf Luminanz',
    tags: ['blur', 'compound', 'zusammengesetzt', 'unschärfe', 'variable'],
    parameters: [pixels('maxBlur', 'Max. Unschärfe', 20, [0, 50], 'Maximale Unschärfe-Stärke')],
  }),
  painted('fast-box-blur', 'Schnelle Box-Unschärfe', ['#7c3aed', '#6d28d9'], {
    description: 'Schneller Box-Weichzeichner mit mehreren Iterationen',
    tags: ['blur', 'box', 'fast', 'schnell', 'unschärfe'],
    parameters: [
      pixels('radius', 'Radius', 10, [0, 50], 'Unschärfe-Radius'),
      still(slider('iterations', 'Iterationen', 3, [1, 5, 1], 'Anzahl der Durchläufe')),
    ],
  }),
  drawn('camera-lens-blur', 'Kamera-Objektiv-Unschärfe', ['#4f46e5', '#3730a3'], {
    description: 'Realistischer Objektiv-Weichzeichner mit Blendenform und Tiefenkarte',
    tags: ['blur', 'camera', 'lens', 'objektiv', 'bokeh', 'depth', 'kamera'],
    parameters: [
      pixels('radius', 'Radius', 12, [0, 30], 'Unschärfe-Radius'),
      still(slider('bladeCount', 'Blendenlamellen', 6, [5, 8, 1], 'Anzahl der Blendenlamellen')),
      still(percent('irisRoundness', 'Rundheit', 0, 'Iris roundness (0=polygon, 100=circle)')),
      percent('gain', 'Verstärkung', 0, 'Highlight-Verstärkung'),
      slider('threshold', 'Schwellenwert', 0, [0, 255, 1], 'Specular highlight threshold'),
      clipReference('blurMap', 'Blur Map', 'Depth/blur map layer (grayscale controls blur radius)'),
    ],
  }),
  drawn('tilt-shift', 'Tilt-Shift / Miniatur', ['#7c3aed', '#6d28d9'], {
    description: 'Gradueller Fokus-Effekt für Miniatur-Ästhetik',
    tags: ['blur', 'tilt', 'shift', 'miniature', 'miniatur', 'focus', 'selective', 'gradient'],
    parameters: [
      pixels('blurAmount', 'Unschärfe', 30, [0, 100], 'Maximum blur in outer zone'),
      percent('centerY', 'Zentrum Y', 50, 'Center of sharp zone'),
      degrees('angle', 'Winkel', 0, 'Tilt angle of focus band'),
      percent('bandWidth', 'Bandbreite', 20, 'Half-width of sharp zone'),
      percent('feather', 'Weichheit', 30, 'Transition softness'),
      percent('highlight', 'Highlight', 0, 'Bokeh highlight boost in blurred areas'),
    ],
  }),
  painted('vector-blur', 'Vektor-Unschärfe', ['#5b21b6', '#4c1d95'], {
    description: 'CC Vector Blur – Unschärfe entlang berechneter Vektoren',
    tags: ['blur', 'vector', 'vektor', 'unschärfe', 'cc', 'motion'],
    parameters: [
      slider('amount', 'Stärke', 30, [0, 100, 1], 'Unschärfe-Stärke'),
      degrees('angle', 'Winkel', 0, 'Vektor-Richtung'),
    ],
  }),
]
