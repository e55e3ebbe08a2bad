/*
 * Declares line-based looks: strokes running along edges, ragged alpha edges and a scribbled fill.
 * Entries are data only, and their labels are English, unlike the German ones in the neighbouring
 * families.
 */
import { color, slider, still, withPast } from '../parameters'
import { degrees, effectsOf, percent, pixels } from '../shaded'

const { drawn, painted } = effectsOf('stylize')

/**
 * The vegas speed is a rate, so it takes withPast, and its minimum of 0.1 means it cannot be
 * stopped. In roughenEdges the octave count is still, and motion comes from changing evolution.
 * The scribble angle ends at 180, where a line looks as it does at 0; spacing 14 with stroke width
 * 3 leaves gaps of 11 px, and a spacing below the width closes them.
 */
export const strokeEffects = [
  drawn('vegas', 'Vegas', ['#fbbf24', '#f59e0b'], {
    description: 'Animated strokes that trace along detected edges',
    tags: ['vegas', 'stroke', 'trace', 'edge', 'neon', 'animate'],
    parameters: [
      slider('segments', 'Segments', 20, [1, 50, 1], 'Number of stroke segments'),
      pixels('width', 'Width', 5, [0.5, 20, 0.5], 'Stroke width'),
      color('color', 'Color', '#FFD700', 'Stroke color'),
      withPast(slider('speed', 'Speed', 1, [0.1, 5, 0.1], 'Animation speed')),
      slider('length', 'Segment Length', 0.3, [0.05, 1, 0.05], 'Length of each segment'),
    ],
  }),
  painted('roughenEdges', 'Roughen Edges', ['#92400e', '#b45309'], {
    description: 'Fractal noise erosion of alpha edges',
    tags: ['roughen', 'edges', 'fractal', 'erode', 'jagged'],
    parameters: [
      pixels('border', 'Border', 10, [1, 50], 'Edge border width'),
      slider('scale', 'Scale', 50, [5, 200, 1], 'Noise scale'),
      still(slider('complexity', 'Complexity', 3, [1, 8, 1], 'Fractal octaves')),
      degrees('evolution', 'Evolution', 0, 'Noise evolution (animate for motion)'),
    ],
  }),
  painted('scribble', 'Scribble', ['#4b5563', '#6b7280'], {
    description: 'Procedural scribble fill within non-transparent regions',
    tags: ['scribble', 'sketch', 'hand-drawn', 'line', 'fill'],
    parameters: [
      slider('angle', 'Angle', 45, [0, 180, 1], 'Scribble line angle', '°'),
      pixels('spacing', 'Spacing', 14, [1, 20, 0.5], 'Line spacing'),
      pixels('strokeWidth', 'Stroke Width', 3, [0.5, 8, 0.5], 'Line width'),
      color('color', 'Color', '#000000', 'Scribble color'),
      percent('curviness', 'Curviness', 30, 'How wavy the lines are'),
    ],
  }),
]
