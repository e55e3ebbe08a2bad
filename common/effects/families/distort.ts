import { slider, withPast } from '../parameters'
import { thumbnailGradient } from '../swatches'
import type { EffectDefinition } from '../types'

export const distortEffects: EffectDefinition[] = [
  {
    id: 'shatter',
    displayName: 'Shatter',
    category: 'distort',
    description: 'Explodes the layer into tessellated 3D pieces',
    thumbnail: thumbnailGradient('#dc2626', '#991b1b'),
    tags: ['shatter', 'explode', 'break', '3d', 'pieces', 'fragment'],
    renderFn: 'applyShatter',
    gpuAccelerated: true,
    parameters: [
      withPast(slider('force', 'Force', 2, [0, 10, 0.1], 'Explosion force')),
      withPast(slider('gravity', 'Gravity', 5, [0, 20, 0.1], 'Piece gravity')),
      slider('repetitions', 'Pieces', 20, [4, 100, 1], 'Number of shatter pieces', { keyframeable: false }),
      withPast(slider('rotation', 'Rotation Speed', 200, [0, 720, 1], 'Piece spin rate', { unit: '°/s' })),
      slider('extrusion', 'Extrusion Depth', 10, [0, 50, 1], '3D depth of each piece', {
        unit: 'px',
        keyframeable: false,
      }),
    ],
  },
  {
    id: 'cardDance',
    displayName: 'Card Dance',
    category: 'distort',
    description: 'Subdivides layer into grid of 3D cards with individual transforms',
    thumbnail: thumbnailGradient('#7c3aed', '#5b21b6'),
    tags: ['card', 'dance', 'grid', '3d', 'tile'],
    renderFn: 'applyCardDance',
    gpuAccelerated: true,
    parameters: [
      slider('rows', 'Rows', 8, [2, 30, 1], 'Grid rows', { keyframeable: false }),
      slider('columns', 'Columns', 12, [2, 40, 1], 'Grid columns', { keyframeable: false }),
      slider('rotationScale', 'Rotation Scale', 50, [0, 360, 1], 'Max card rotation', { unit: '°' }),
      slider('positionScale', 'Position Scale', 50, [0, 200, 1], 'Max card displacement', { unit: 'px' }),
    ],
  },
  {
    id: 'reshape',
    displayName: 'Reshape',
    category: 'distort',
    description: 'Morphs between two shapes by interpolating their paths',
    thumbnail: thumbnailGradient('#8b5cf6', '#6d28d9'),
    tags: ['reshape', 'morph', 'transform', 'shape', 'path', 'interpolate'],
    renderFn: 'applyReshape',
    gpuAccelerated: false,
    parameters: [
      slider('progress', 'Progress', 50, [0, 100, 0.5], 'Morph completion', { unit: '%' }),
      slider('elasticity', 'Elasticity', 0, [0, 100, 1], 'Elastic deformation amount', { unit: '%' }),
      slider(
        'correspondencePoints',
        'Correspondence Points',
        4,
        [1, 20, 1],
        'Number of correspondence points for alignment',
        { keyframeable: false },
      ),
    ],
  },
]
