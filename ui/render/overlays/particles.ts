import { clamp01, numberOr } from '@/common/basics'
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

/** Small steady lights, unless a kind says otherwise. */
const LIGHTS = { twinkleHz: 0, blend: 'screen', shape: 'dot', alpha: 1 } as const

const PARTICLE_KINDS: Readonly<
  Record<string, Omit<ParticleKind, keyof typeof LIGHTS> & Partial<ParticleKind>>
> = {
  sparks: {
    count: 70,
    vx: 0.05,
    vy: -0.34,
    spread: 1.2,
    twinkleHz: 5,
    sway: 0.015,
    swayHz: 0.9,
    w: 8,
    h: 26,
    colors: ['#ffb347'],
  },
  embers: {
    count: 55,
    vx: 0.03,
    vy: -0.1,
    spread: 1.1,
    twinkleHz: 1.4,
    sway: 0.03,
    swayHz: 0.3,
    w: 15,
    h: 15,
    colors: ['#ff7a1a'],
  },
  snow: {
    count: 130,
    vx: 0.015,
    vy: 0.12,
    spread: 1.1,
    sway: 0.02,
    swayHz: 0.25,
    w: 12,
    h: 12,
    colors: ['#ffffff'],
    blend: 'normal',
  },
  dust: {
    count: 90,
    vx: 0.012,
    vy: -0.008,
    spread: 1.3,
    twinkleHz: 0.3,
    sway: 0.02,
    swayHz: 0.1,
    w: 8,
    h: 8,
    colors: ['#fff2d6'],
    alpha: 0.8,
  },
  rain: {
    count: 170,
    vx: -0.06,
    vy: 1.5,
    spread: 0.5,
    sway: 0,
    swayHz: 0,
    w: 3.4,
    h: 75,
    colors: ['#bfd9ff'],
    shape: 'beam',
    alpha: 0.75,
  },
  confetti: {
    count: 90,
    vx: 0.02,
    vy: 0.22,
    spread: 0.9,
    sway: 0.03,
    swayHz: 0.5,
    w: 14,
    h: 24,
    colors: CONFETTI,
    rotate: true,
    blend: 'normal',
    shape: 'box',
  },
  glitter: {
    count: 110,
    vx: 0,
    vy: 0.03,
    spread: 1.2,
    twinkleHz: 2.4,
    sway: 0.004,
    swayHz: 0.4,
    w: 13,
    h: 13,
    colors: ['#fff6c2'],
    rotate: true,
  },
  fog: {
    count: 16,
    vx: 0.02,
    vy: 0,
    spread: 0.8,
    sway: 0.02,
    swayHz: 0.05,
    w: 900,
    h: 480,
    colors: ['#dadde2'],
    blend: 'normal',
    shape: 'cloud',
    alpha: 0.22,
  },
  bokeh: {
    count: 24,
    vx: 0.01,
    vy: -0.015,
    spread: 1.1,
    twinkleHz: 0.25,
    sway: 0.01,
    swayHz: 0.1,
    w: 140,
    h: 140,
    colors: ['#ffd9a0'],
    shape: 'cloud',
    alpha: 0.5,
  },
  rays: {
    count: 9,
    vx: 0.012,
    vy: 0,
    spread: 0.9,
    twinkleHz: 0.12,
    sway: 0.01,
    swayHz: 0.07,
    w: 130,
    // Also the shortest, at the very edge, reaches through the whole picture.
    h: 4400,
    colors: ['#fff3d0'],
    shape: 'beam',
    alpha: 0.4,
  },
}

export const particleKind = (name: string): ParticleKind => ({
  ...LIGHTS,
  ...PARTICLE_KINDS[Object.hasOwn(PARTICLE_KINDS, name) ? name : 'sparks']!,
})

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

const wrap = (value: number) => value - Math.floor(value)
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
      x: wrap(baseX + kind.vx * speed * pace * time + sway) * ROUND.x - (ROUND.x - 1) / 2,
      y: wrap(baseY + kind.vy * speed * pace * time) * ROUND.y - (ROUND.y - 1) / 2,
      w: kind.w * size * growth,
      h: kind.h * size * growth,
      alpha: clamp01((0.55 + 0.45 * random()) * twinkle),
      color: own ?? kind.colors[i % kind.colors.length]!,
      rotation: kind.rotate ? (time * 180 * pace + phase * 57.3) % 360 : (TILT[name] ?? 0),
    }
  })
}

/** Full light, or `low` for half of every beat. */
export function particleBlink(time: number, perSecond: number, low: number): number {
  return perSecond > 0 && (time * perSecond) % 1 >= 0.5 ? clamp01(low) : 1
}
