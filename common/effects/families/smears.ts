/*
 * Declares two directional blurs, one smearing towards or around a point and one following the
 * contours of the picture, as data for the render functions they name.
 */
import { select } from '../parameters'
import { degrees, effectsOf, percent, pixels } from '../shaded'

const { painted } = effectsOf('basic')

/**
 * The two amounts differ in unit: the radial blur takes a percentage, the contour blur pixels, so
 * a value cannot be copied across. The angle is relative to the contour, so 0 smears along it and
 * 90 across it.
 */
export const smearEffects = [
  painted('cc-radial-blur', 'Strahl- und Drehunschärfe', ['#818cf8', '#4338ca'], {
    description: 'Verwischt das Bild auf einen Punkt zu oder um ihn herum',
    tags: ['blur', 'radial', 'unschärfe', 'zoom', 'spin', 'drehung', 'strahlen'],
    renderFn: 'applyCCRadialBlur',
    parameters: [
      select('type', 'Art', 'zoom', 'Richtung, in die das Bild verwischt', {
        zoom: 'Strahlen',
        spin: 'Drehung',
      }),
      percent('amount', 'Stärke', 10, 'Länge der Spur'),
      percent('centerX', 'Mitte X', 50, 'Waagerechte Lage des Punkts'),
      percent('centerY', 'Mitte Y', 50, 'Senkrechte Lage des Punkts'),
    ],
  }),
  painted('cc-vector-blur', 'Konturunschärfe', ['#6d28d9', '#a78bfa'], {
    description: 'Verwischt entlang der Konturen, wie mit dem Pinsel gemalt',
    tags: ['blur', 'vector', 'unschärfe', 'kontur', 'gemälde', 'pinsel'],
    renderFn: 'applyCCVectorBlur',
    parameters: [
      pixels('amount', 'Stärke', 20, [0, 100], 'Länge der Spur'),
      degrees('angle', 'Winkel', 0, 'Drehung gegen die Kontur'),
      pixels('ridgeSmoothing', 'Glättung', 3, [0, 30], 'Glättet die Konturen, denen die Spur folgt'),
    ],
  }),
]
