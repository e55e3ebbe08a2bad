/*
 * Describes generated light, water and particle effects, which make their own imagery from
 * parameters. Every entry comes from the same builder and relies on its options for label, hint,
 * default and limits. Positions are given in percent, so they follow the size of the picture,
 * while widths and distances are mostly in pixels. Some parameters are wrapped in still or
 * withPast, and that wrapping belongs to the parameter's definition just as much as its range
 * does.
 */
import { color, slider, still, withPast } from '../parameters'
import { effectsOf, percent, pixels } from '../shaded'

/**
 * One builder serves the whole list, and none of these entries names a renderFn, so the ids are
 * all the builder gets to tell them apart by.
 */
const { painted } = effectsOf('generate')

/**
 * The default beam runs level from 20 to 80 percent of the width, which is x = 384 to 1536 in a
 * picture 1920 wide, and it tapers only once its two thicknesses differ. The lightning falls
 * straight down from 10 to 90 percent; its segments, branches and seed, which settle the shape of
 * the bolt, are wrapped in still. The caustics speed starts at 0.1, so the slider cannot reach a
 * standstill. With 40 births per second and 2 s of life, particleWorld holds about 80 particles,
 * and at most about 500 at its limits. Negative gravity lifts them.
 */
export const lightAndParticleEffects = [
  painted('beam', 'Beam', ['#fbbf24', '#f97316'], {
    description: 'Procedural animated beam/ray generator with taper and dual color',
    tags: ['beam', 'ray', 'laser', 'light', 'generate'],
    parameters: [
      percent('startX', 'Start X', 20, 'Beam start X position'),
      percent('startY', 'Start Y', 50, 'Beam start Y position'),
      percent('endX', 'End X', 80, 'Beam end X position'),
      percent('endY', 'End Y', 50, 'Beam end Y position'),
      pixels('startThickness', 'Start Thickness', 20, [1, 100], 'Beam width at start'),
      pixels('endThickness', 'End Thickness', 20, [1, 100], 'Beam width at end'),
      percent('softness', 'Softness', 30, 'Edge softness'),
      color('insideColor', 'Inside Color', '#ffffff', 'Core beam color'),
      color('outsideColor', 'Outside Color', '#fbbf24', 'Edge glow color'),
    ],
  }),
  painted('lightning', 'Lightning', ['#818cf8', '#6366f1'], {
    description: 'Procedural animated lightning/electrical arc with forking',
    tags: ['lightning', 'electric', 'bolt', 'arc', 'generate'],
    parameters: [
      percent('startX', 'Start X', 50, 'Arc start X'),
      percent('startY', 'Start Y', 10, 'Arc start Y'),
      percent('endX', 'End X', 50, 'Arc end X'),
      percent('endY', 'End Y', 90, 'Arc end Y'),
      still(slider('segments', 'Detail', 20, [5, 50, 1], 'Number of segments')),
      pixels('amplitude', 'Amplitude', 40, [5, 150], 'Maximum displacement'),
      pixels('thickness', 'Thickness', 3, [1, 15, 0.5], 'Main bolt width'),
      still(slider('branches', 'Branches', 3, [0, 8, 1], 'Number of branch forks')),
      percent('decay', 'Decay', 0, 'Bolt fade toward endpoint'),
      pixels('glowRadius', 'Glow Radius', 10, [0, 50], 'Glow width around bolt'),
      still(slider('seed', 'Seed', 0, [0, 9999, 1], 'Random seed')),
      color('color', 'Color', '#a5b4fc', 'Lightning color'),
      color('glowColor', 'Glow Color', '#6366f1', 'Glow color'),
    ],
  }),
  painted('caustics', 'Caustics', ['#22d3ee', '#06b6d4'], {
    description: 'Underwater-style caustic light patterns',
    tags: ['caustics', 'water', 'light', 'refraction', 'underwater'],
    parameters: [
      withPast(slider('speed', 'Speed', 1, [0.1, 5, 0.1], 'Animation speed')),
      slider('scale', 'Scale', 50, [10, 200, 1], 'Pattern scale'),
      percent('intensity', 'Intensity', 50, 'Effect strength'),
      color('color', 'Color', '#00e5ff', 'Caustic tint'),
    ],
  }),
  painted('drizzle', 'CC Drizzle', ['#0ea5e9', '#38bdf8'], {
    description: 'Concentric ripple displacement from rain drops',
    tags: ['drizzle', 'rain', 'ripple', 'water', 'drop'],
    parameters: [
      slider('drops', 'Drops', 12, [1, 20, 1], 'Number of simultaneous drops'),
      pixels('rippleSize', 'Ripple Size', 100, [20, 500, 10], 'Maximum ripple radius'),
      pixels('displacement', 'Displacement', 25, [1, 50], 'Pixel displacement amount'),
      still(slider('lifespan', 'Lifespan', 2, [0.5, 5, 0.1], 'Ripple lifespan', 's')),
    ],
  }),
  painted('particleWorld', 'CC Particle World', ['#f472b6', '#ec4899'], {
    description: '3D particle system with depth, gravity, and floor collision',
    tags: ['particle', 'world', '3d', 'emitter', 'snow', 'fire', 'sparkle'],
    parameters: [
      withPast(slider('birthRate', 'Birth Rate', 40, [0.1, 50, 0.1], 'Particles per second', '/s')),
      withPast(slider('longevity', 'Longevity', 2, [0.1, 10, 0.1], 'Particle lifespan', 's')),
      withPast(slider('velocity', 'Velocity', 300, [0, 500, 1], 'Initial speed', 'px/s')),
      withPast(slider('gravity', 'Gravity', 100, [-500, 500, 1], 'Downward force')),
      pixels('particleSize', 'Size', 8, [1, 50, 0.5], 'Particle size'),
      color('color', 'Birth Color', '#ffaa00', 'Initial color'),
      color('deathColor', 'Death Color', '#ff0000', 'Fade-out color'),
    ],
  }),
]
