interface NumberParam {
  type: 'number'
  default: number
  min: number
  max: number
  step: number
  description: string
}

interface SelectParam {
  type: 'select'
  default: string
  options: readonly string[]
  description: string
}

type ExpressionParamSpec = NumberParam | SelectParam

interface ExpressionPreset {
  /** What the engine calls it. */
  id: string
  name: string
  description: string
  params: Readonly<Record<string, ExpressionParamSpec>>
}

const number = (
  initial: number,
  [min, max, step]: [min: number, max: number, step: number],
  description: string,
): NumberParam => ({ type: 'number', default: initial, min, max, step, description })

const loopParams = (options: readonly string[], description: string) => ({
  loopType: { type: 'select', default: 'cycle', options, description } as const,
  numLoops: number(0, [0, 100, 1], '0 = infinite loops'),
})

const WAVE = {
  amplitude: number(30, [1, 500, 1], 'Wave height'),
  frequency: number(1, [0.1, 10, 0.1], 'Cycles per second'),
  phase: number(0, [0, 360, 1], 'Starting phase (degrees)'),
}

/** Motions that can be picked by name. */
export const expressionPresets: readonly ExpressionPreset[] = [
  {
    id: 'wiggle',
    name: 'Wiggle',
    description: 'Value oscillates randomly around its base value',
    params: {
      frequency: number(3, [0.1, 30, 0.1], 'Wiggles per second'),
      amplitude: number(50, [0, 500, 1], 'Max deviation from base value'),
      octaves: number(1, [1, 4, 1], 'Fractal noise octaves'),
      seed: number(0, [0, 999, 1], 'Random seed'),
    },
  },
  {
    id: 'bounce',
    name: 'Bounce',
    description: 'Value bounces with decreasing amplitude after keyframe',
    params: {
      bounceHeight: number(100, [10, 500, 1], 'Initial bounce height'),
      bounces: number(4, [1, 12, 1], 'Number of bounces'),
      damping: number(0.6, [0.1, 0.95, 0.05], 'Energy retained per bounce (0-1)'),
      duration: number(1.5, [0.2, 5, 0.1], 'Total bounce duration (seconds)'),
    },
  },
  {
    id: 'elastic',
    name: 'Elastic',
    description: 'Springy overshoot that oscillates and settles',
    params: {
      amplitude: number(40, [5, 200, 1], 'Overshoot amount'),
      frequency: number(3, [1, 10, 0.5], 'Oscillation frequency'),
      decay: number(5, [1, 20, 0.5], 'How quickly oscillations die (higher = faster)'),
    },
  },
  {
    id: 'spring',
    name: 'Spring',
    description: 'Physics-based spring that settles at target',
    params: {
      mass: number(1, [0.1, 5, 0.1], 'Object mass (higher = slower)'),
      stiffness: number(100, [10, 500, 10], 'Spring stiffness'),
      damping: number(10, [1, 50, 1], 'Friction/resistance'),
    },
  },
  {
    id: 'overshoot',
    name: 'Overshoot',
    description: 'Goes past target then settles back (simpler elastic)',
    params: {
      overshootAmount: number(20, [5, 100, 1], 'How far past target (%)'),
      oscillations: number(2, [1, 6, 1], 'Number of over/undershoots'),
      duration: number(0.8, [0.2, 3, 0.1], 'Settle duration (seconds)'),
    },
  },
  {
    id: 'loopOut',
    name: 'Loop Out',
    description: 'Repeats keyframe animation after last keyframe',
    params: loopParams(
      ['cycle', 'pingpong', 'offset', 'continue'],
      'cycle=repeat, pingpong=reverse, offset=progressive, continue=last velocity',
    ),
  },
  {
    id: 'loopIn',
    name: 'Loop In',
    description: 'Repeats keyframe animation before first keyframe',
    params: loopParams(['cycle', 'pingpong', 'offset'], 'Loop type'),
  },
  {
    id: 'sineWave',
    name: 'Sine Wave',
    description: 'Smooth oscillation (great for floating, breathing)',
    params: WAVE,
  },
  {
    id: 'cosineWave',
    name: 'Cosine Wave',
    description: 'Like sine but starts at peak (pair with sine for circular motion)',
    params: WAVE,
  },
  {
    id: 'pulse',
    name: 'Pulse',
    description: 'Periodic sharp pulse (great for heartbeat, flash effects)',
    params: {
      amplitude: number(100, [1, 500, 1], 'Pulse intensity'),
      frequency: number(2, [0.1, 10, 0.1], 'Pulses per second'),
      sharpness: number(5, [1, 20, 1], 'Pulse sharpness (higher = sharper)'),
    },
  },
  {
    id: 'decay',
    name: 'Decay',
    description: 'Exponential decay from initial value to zero',
    params: { speed: number(3, [0.5, 20, 0.5], 'Decay speed (higher = faster)') },
  },
  {
    id: 'inertia',
    name: 'Inertia',
    description: 'Continues velocity from last keyframe, gradually decelerating',
    params: { friction: number(0.9, [0.5, 0.99, 0.01], 'Friction (higher = less friction)') },
  },
  {
    id: 'smoothRandom',
    name: 'Smooth Random',
    description: 'Smooth perlin-like noise (subtler than wiggle)',
    params: {
      amplitude: number(20, [1, 200, 1], 'Max deviation'),
      speed: number(1, [0.1, 5, 0.1], 'How fast values change'),
      seed: number(0, [0, 999, 1], 'Random seed'),
    },
  },
  {
    id: 'step',
    name: 'Step',
    description: 'Quantized step function — jumps between discrete levels (digital/retro feel)',
    params: {
      steps: number(4, [2, 20, 1], 'Number of discrete levels'),
      amplitude: number(50, [1, 500, 1], 'Total range of steps'),
      frequency: number(2, [0.1, 10, 0.1], 'Cycles per second'),
    },
  },
  {
    id: 'noise',
    name: 'Noise',
    description: 'Multi-octave gradient noise — natural organic randomness (better than smoothRandom)',
    params: {
      amplitude: number(30, [1, 200, 1], 'Max deviation'),
      frequency: number(1, [0.1, 5, 0.1], 'Base frequency'),
      octaves: number(2, [1, 4, 1], 'Noise detail layers'),
      seed: number(0, [0, 999, 1], 'Random seed'),
    },
  },
  {
    id: 'followThrough',
    name: 'Follow Through',
    description: 'Physics-based settle after keyframe — natural spring overshoot on arrival',
    params: {
      springiness: number(8, [1, 20, 1], 'Oscillation frequency (higher = more bouncy)'),
      damping: number(6, [1, 20, 1], 'How fast oscillations die (higher = faster settle)'),
    },
  },
]

/** A preset as a property keeps it, with all parameters as they are at first. */
export const presetExpression = ({ id, params }: ExpressionPreset) => ({
  type: id,
  params: Object.fromEntries(Object.entries(params).map(([name, spec]) => [name, spec.default])),
})
