/*
 * Lists effects that break the layer into pieces, split it into cards or morph its shape. Besides
 * plain sliders it uses two wrappers, still and withPast, around parameters that need different
 * handling.
 */
import { slider, still, withPast } from '../parameters'
import { degrees, effectsOf, percent, pixels } from '../shaded'

/**
 * Shatter and Card Dance use drawn, Reshape uses painted.
 */
const { drawn, painted } = effectsOf('distort')

/**
 * Shatter wraps force, gravity and spin in withPast. Spin is a rate: a steady 200 °/s gives 400
 * degrees after two seconds, so the angle depends on earlier values too. Counts such as pieces,
 * rows and columns are wrapped in still. Card numbers multiply: 8 rows by 12 columns make 96
 * cards, and the maxima make 1200.
 */
export const distortEffects = [
  drawn('shatter', 'Shatter', ['#dc2626', '#991b1b'], {
    description: 'Explodes the layer into tessellated 3D pieces',
    tags: ['shatter', 'explode', 'break', '3d', 'pieces', 'fragment'],
    parameters: [
      withPast(slider('force', 'Force', 2, [0, 10, 0.1], 'Explosion force')),
      withPast(slider('gravity', 'Gravity', 5, [0, 20, 0.1], 'Piece gravity')),
      still(slider('repetitions', 'Pieces', 20, [4, 100, 1], 'Number of shatter pieces')),
      withPast(slider('rotation', 'Rotation Speed', 200, [0, 720, 1], 'Piece spin rate', '°/s')),
      still(pixels('extrusion', 'Extrusion Depth', 10, [0, 50], '3D depth of each piece')),
    ],
  }),
  drawn('cardDance', 'Card Dance', ['#7c3aed', '#5b21b6'], {
    description: 'Subdivides layer into grid of 3D cards with individual transforms',
    tags: ['card', 'dance', 'grid', '3d', 'tile'],
    parameters: [
      still(slider('rows', 'Rows', 8, [2, 30, 1], 'Grid rows')),
      still(slider('columns', 'Columns', 12, [2, 40, 1], 'Grid columns')),
      degrees('rotationScale', 'Rotation Scale', 50, 'Max card rotation'),
      pixels('positionScale', 'Position Scale', 50, [0, 200], 'Max card displacement'),
    ],
  }),
  painted('reshape', 'Reshape', ['#8b5cf6', '#6d28d9'], {
    description: 'Morphs between two shapes by interpolating their paths',
    tags: ['reshape', 'morph', 'transform', 'shape', 'path', 'interpolate'],
    parameters: [
      slider('progress', 'Progress', 50, [0, 100, 0.5], 'Morph completion', '%'),
      percent('elasticity', 'Elasticity', 0, 'Elastic deformation amount'),
      still(
        slider(
          'correspondencePoints',
          'Correspondence Points',
          4,
          [1, 20, 1],
          'Number of correspondence points for alignment',
        ),
      ),
    ],
  }),
]
