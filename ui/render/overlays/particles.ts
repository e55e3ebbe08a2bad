import { clamp01, fraction, numberOr } from '@/common/basics'
import { seededRandom } from '@/common/random'

export interface ParticleKind {
  count: number
  /** Widths and heights a second. */
  vx: number
  vy: number
  /** How far speed and size differ from one to the next. */
  spread: number
  twinkleHz: number
  sway: number
  swayHz: number
  /** Thousandths of the picture's height. */
  w: number
  h: number
  colors: readonly string[]
  rotate?: boolean
  blend: 'screen' | 'normal'
  shape: 'box' | 'dot' | 'cloud' | 'beam'
  /** How opaque all of them are. */
  alpha: number
}

const CONFETTI = ['#ff4d6d', '#ffd166', '#06d6a0', '#4cc9f0', '#b388ff']

const LIGHTS = { blend: 'screen', shape: 'dot', alpha: 1 } as const

/** Small lights, unless the rest says otherwise. */
const kind = (
  [count, vx, vy, spread]: readonly [count: number, vx: number, vy: number, spread: number],
  [twinkleHz, sway, swayHz]: readonly [twinkleHz: number, sway: number, swayHz: number],
  [w, h]: readonly [w: number, h: number],
  colors: readonly string[],
  rest: Partial<ParticleKind> = {},
): ParticleKind => ({ ...LIGHTS, count, vx, vy, spread, twinkleHz, sway, swayHz, w, h, colors, ...rest })

const PARTICLE_KINDS: Readonly<Record<string, ParticleKind>> = {
  sparks: kind([70, 0.05, -0.34, 1.2], [5, 0.015, 0.9], [8, 26], ['#ffb347']),
  embers: kind([55, 0.03, -0.1, 1.1], [1.4, 0.03, 0.3], [15, 15], ['#ff7a1a']),
  snow: kind([130, 0.015, 0.12, 1.1], [0, 0.02, 0.25], [12, 12], ['#ffffff'], { blend: 'normal' }),
  dust: kind([90, 0.012, -0.008, 1.3], [0.3, 0.02, 0.1], [8, 8], ['#fff2d6'], { alpha: 0.8 }),
  rain: kind([170, -0.06, 1.5, 0.5], [0, 0, 0], [3.4, 75], ['#bfd9ff'], { shape: 'beam', alpha: 0.75 }),
  confetti: kind([90, 0.02, 0.22, 0.9], [0, 0.03, 0.5], [14, 24], CONFETTI, {
    rotate: true,
    blend: 'normal',
    shape: 'box',
  }),
  glitter: kind([110, 0, 0.03, 1.2], [2.4, 0.004, 0.4], [13, 13], ['#fff6c2'], { rotate: true }),
  fog: kind([16, 0.02, 0, 0.8], [0, 0.02, 0.05], [900, 480], ['#dadde2'], {
    blend: 'normal',
    shape: 'cloud',
    alpha: 0.22,
  }),
  bokeh: kind([24, 0.01, -0.015, 1.1], [0.25, 0.01, 0.1], [140, 140], ['#ffd9a0'], {
    shape: 'cloud',
    alpha: 0.5,
  }),
  // Also the shortest, at the very edge, reaches through the whole picture.
  rays: kind([9, 0.012, 0, 0.9], [0.12, 0.01, 0.07], [130, 4400], ['#fff3d0'], {
    shape: 'beam',
    alpha: 0.4,
  }),
}

export const particleKind = (name: string): ParticleKind =>
  PARTICLE_KINDS[Object.hasOwn(PARTICLE_KINDS, name) ? name : 'sparks']!

export interface Particle {
  /** Fractions of the picture. */
  x: number
  y: number
  /** Thousandths of the picture's height. */
  w: number
  h: number
  alpha: number
  color: string
  /** Degrees. */
  rotation: number
}

export interface ParticleOptions {
  amount?: unknown
  speed?: unknown
  size?: unknown
  color?: unknown
}

/** How far a particle goes until it comes back on the other side: somewhat more than the picture. */
export const ROUND = { x: 1.1, y: 1.2 }
const TILT: Readonly<Record<string, number>> = { rays: 18, rain: 3 }

/** Files of others may ask for any number. */
const MOST_PARTICLES = 2000

/** Where all particles are at a time; nothing is carried over from another one. */
export function particlesAt(name: string, time: number, options: ParticleOptions = {}): Particle[] {
  const kind = particleKind(name)
  const amount = numberOr(options.amount, 1)
  const [speed, size] = [numberOr(options.speed, 1), numberOr(options.size, 1)]
  const own = typeof options.color === 'string' && options.color ? options.color : null
  const count = Math.min(MOST_PARTICLES, Math.round(kind.count * (amount >= 0 ? amount : 1)))
  return Array.from({ length: count }, (_, i) => {
    const random = seededRandom(i * 7919 + name.length * 104729 + 17)
    const [baseX, baseY] = [random(), random()]
    const [pace, growth] = [1 + kind.spread * (random() - 0.5), 1 + kind.spread * (random() - 0.5)]
    const phase = random() * 2 * Math.PI
    const beat = kind.twinkleHz > 0 ? time * kind.twinkleHz * 2 * Math.PI * (0.7 + 0.6 * random()) : null
    const twinkle = beat === null ? 1 : 0.55 + 0.45 * Math.sin(beat + phase)
    const sway = kind.sway * Math.sin(time * kind.swayHz * 2 * Math.PI + phase)
    return {
      x: fraction(baseX + kind.vx * speed * pace * time + sway) * ROUND.x - (ROUND.x - 1) / 2,
      y: fraction(baseY + kind.vy * speed * pace * time) * ROUND.y - (ROUND.y - 1) / 2,
      w: kind.w * size * growth,
      h: kind.h * size * growth,
      alpha: clamp01((0.55 + 0.45 * random()) * twinkle),
      color: own ?? kind.colors[i % kind.colors.length]!,
      rotation: kind.rotate ? (time * 180 * pace + phase * 57.3) % 360 : (TILT[name] ?? 0),
    }
  })
}

/** Full light, or `low` for half of every beat. */
export const particleBlink = (time: number, perSecond: number, low: number): number =>
  perSecond > 0 && (time * perSecond) % 1 >= 0.5 ? clamp01(low) : 1
