import { color, slider, withPast } from '../parameters'
import { thumbnailGradient } from '../swatches'
import type { EffectDefinition } from '../types'

export const strokeEffects: EffectDefinition[] = [
  {
    id: 'vegas',
    displayName: 'Vegas',
    category: 'stylize',
    description: 'Animated strokes that trace along detected edges',
    thumbnail: thumbnailGradient('#fbbf24', '#f59e0b'),
    tags: ['vegas', 'stroke', 'trace', 'edge', 'neon', 'animate'],
    renderFn: 'applyVegas',
    gpuAccelerated: true,
    parameters: [
      slider('segments', 'Segments', 20, [1, 50, 1], 'Number of stroke segments'),
      slider('width', 'Width', 5, [0.5, 20, 0.5], 'Stroke width', { unit: 'px' }),
      color('color', 'Color', '#FFD700', 'Stroke color'),
      withPast(slider('speed', 'Speed', 1, [0.1, 5, 0.1], 'Animation speed')),
      slider('length', 'Segment Length', 0.3, [0.05, 1, 0.05], 'Length of each segment'),
    ],
  },
  {
    id: 'roughenEdges',
    displayName: 'Roughen Edges',
    category: 'stylize',
    description: 'Fractal noise erosion of alpha edges',
    thumbnail: thumbnailGradient('#92400e', '#b45309'),
    tags: ['roughen', 'edges', 'fractal', 'erode', 'jagged'],
    renderFn: 'applyRoughenEdges',
    gpuAccelerated: false,
    parameters: [
      slider('border', 'Border', 10, [1, 50, 1], 'Edge border width', { unit: 'px' }),
      slider('scale', 'Scale', 50, [5, 200, 1], 'Noise scale'),
      slider('complexity', 'Complexity', 3, [1, 8, 1], 'Fractal octaves', { keyframeable: false }),
      slider('evolution', 'Evolution', 0, [0, 360, 1], 'Noise evolution (animate for motion)', { unit: '°' }),
    ],
  },
  {
    id: 'scribble',
    displayName: 'Scribble',
    category: 'stylize',
    description: 'Procedural scribble fill within non-transparent regions',
    thumbnail: thumbnailGradient('#4b5563', '#6b7280'),
    tags: ['scribble', 'sketch', 'hand-drawn', 'line', 'fill'],
    renderFn: 'applyScribble',
    gpuAccelerated: false,
    parameters: [
      slider('angle', 'Angle', 45, [0, 180, 1], 'Scribble line angle', { unit: '°' }),
      slider('spacing', 'Spacing', 14, [1, 20, 0.5], 'Line spacing', { unit: 'px' }),
      slider('strokeWidth', 'Stroke Width', 3, [0.5, 8, 0.5], 'Line width', { unit: 'px' }),
      color('color', 'Color', '#000000', 'Scribble color'),
      slider('curviness', 'Curviness', 30, [0, 100, 1], 'How wavy the lines are', { unit: '%' }),
    ],
  },
]
