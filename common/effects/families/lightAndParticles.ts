import { color, slider, withPast } from '../parameters'
import { effectsOf } from '../shaded'

const { painted } = effectsOf('generate')

export const lightAndParticleEffects = [
  painted({
    id: 'beam',
    displayName: 'Beam',
    description: 'Procedural animated beam/ray generator with taper and dual color',
    swatch: ['#fbbf24', '#f97316'],
    tags: ['beam', 'ray', 'laser', 'light', 'generate'],
    parameters: [
      slider('startX', 'Start X', 20, [0, 100, 1], 'Beam start X position', { unit: '%' }),
      slider('startY', 'Start Y', 50, [0, 100, 1], 'Beam start Y position', { unit: '%' }),
      slider('endX', 'End X', 80, [0, 100, 1], 'Beam end X position', { unit: '%' }),
      slider('endY', 'End Y', 50, [0, 100, 1], 'Beam end Y position', { unit: '%' }),
      slider('startThickness', 'Start Thickness', 20, [1, 100, 1], 'Beam width at start', { unit: 'px' }),
      slider('endThickness', 'End Thickness', 20, [1, 100, 1], 'Beam width at end', { unit: 'px' }),
      slider('softness', 'Softness', 30, [0, 100, 1], 'Edge softness', { unit: '%' }),
      color('insideColor', 'Inside Color', '#ffffff', 'Core beam color'),
      color('outsideColor', 'Outside Color', '#fbbf24', 'Edge glow color'),
    ],
  }),
  painted({
    id: 'lightning',
    displayName: 'Lightning',
    description: 'Procedural animated lightning/electrical arc with forking',
    swatch: ['#818cf8', '#6366f1'],
    tags: ['lightning', 'electric', 'bolt', 'arc', 'generate'],
    parameters: [
      slider('startX', 'Start X', 50, [0, 100, 1], 'Arc start X', { unit: '%' }),
      slider('startY', 'Start Y', 10, [0, 100, 1], 'Arc start Y', { unit: '%' }),
      slider('endX', 'End X', 50, [0, 100, 1], 'Arc end X', { unit: '%' }),
      slider('endY', 'End Y', 90, [0, 100, 1], 'Arc end Y', { unit: '%' }),
      slider('segments', 'Detail', 20, [5, 50, 1], 'Number of segments', { keyframeable: false }),
      slider('amplitude', 'Amplitude', 40, [5, 150, 1], 'Maximum displacement', { unit: 'px' }),
      slider('thickness', 'Thickness', 3, [1, 15, 0.5], 'Main bolt width', { unit: 'px' }),
      slider('branches', 'Branches', 3, [0, 8, 1], 'Number of branch forks', { keyframeable: false }),
      slider('decay', 'Decay', 0, [0, 100, 1], 'Bolt fade toward endpoint', { unit: '%' }),
      slider('glowRadius', 'Glow Radius', 10, [0, 50, 1], 'Glow width around bolt', { unit: 'px' }),
      slider('seed', 'Seed', 0, [0, 9999, 1], 'Random seed', { keyframeable: false }),
      color('color', 'Color', '#a5b4fc', 'Lightning color'),
      color('glowColor', 'Glow Color', '#6366f1', 'Glow color'),
    ],
  }),
  painted({
    id: 'caustics',
    displayName: 'Caustics',
    description: 'Underwater-style caustic light patterns',
    swatch: ['#22d3ee', '#06b6d4'],
    tags: ['caustics', 'water', 'light', 'refraction', 'underwater'],
    parameters: [
      withPast(slider('speed', 'Speed', 1, [0.1, 5, 0.1], 'Animation speed')),
      slider('scale', 'Scale', 50, [10, 200, 1], 'Pattern scale'),
      slider('intensity', 'Intensity', 50, [0, 100, 1], 'Effect strength', { unit: '%' }),
      color('color', 'Color', '#00e5ff', 'Caustic tint'),
    ],
  }),
  painted({
    id: 'drizzle',
    displayName: 'CC Drizzle',
    description: 'Concentric ripple displacement from rain drops',
    swatch: ['#0ea5e9', '#38bdf8'],
    tags: ['drizzle', 'rain', 'ripple', 'water', 'drop'],
    parameters: [
      slider('drops', 'Drops', 12, [1, 20, 1], 'Number of simultaneous drops'),
      slider('rippleSize', 'Ripple Size', 100, [20, 500, 10], 'Maximum ripple radius', { unit: 'px' }),
      slider('displacement', 'Displacement', 25, [1, 50, 1], 'Pixel displacement amount', { unit: 'px' }),
      slider('lifespan', 'Lifespan', 2, [0.5, 5, 0.1], 'Ripple lifespan', { unit: 's', keyframeable: false }),
    ],
  }),
  painted({
    id: 'particleWorld',
    displayName: 'CC Particle World',
    description: '3D particle system with depth, gravity, and floor collision',
    swatch: ['#f472b6', '#ec4899'],
    tags: ['particle', 'world', '3d', 'emitter', 'snow', 'fire', 'sparkle'],
    parameters: [
      withPast(slider('birthRate', 'Birth Rate', 40, [0.1, 50, 0.1], 'Particles per second', { unit: '/s' })),
      withPast(slider('longevity', 'Longevity', 2, [0.1, 10, 0.1], 'Particle lifespan', { unit: 's' })),
      withPast(slider('velocity', 'Velocity', 300, [0, 500, 1], 'Initial speed', { unit: 'px/s' })),
      withPast(slider('gravity', 'Gravity', 100, [-500, 500, 1], 'Downward force')),
      slider('particleSize', 'Size', 8, [1, 50, 0.5], 'Particle size', { unit: 'px' }),
      color('color', 'Birth Color', '#ffaa00', 'Initial color'),
      color('deathColor', 'Death Color', '#ff0000', 'Fade-out color'),
    ],
  }),
]
