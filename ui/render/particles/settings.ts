export interface ForceField {
  x: number
  y: number
  radius: number
  strength: number
  type: string
  falloff?: string
}

export interface ColorStop {
  /** Share of a particle's life. */
  t: number
  color: string
}

/** Places are pixels from the emitter, angles degrees, 0 right and 90 down. */
const DEFAULTS = {
  /** Particles a second. */
  count: 20,
  /** Pixels a second. */
  speed: 100,
  /** Seconds. */
  lifetime: 2,
  /** Width of the cone. */
  spread: 360,
  direction: 270,
  /** Pixels a second, each second. */
  gravity: 0,
  windX: 0,
  windY: 0,
  size: 5,
  sizeVariation: 0.3,
  /** Share by which speeds differ. */
  speedVariation: 0.3,
  /** How the size changes over a particle's life; without it, as `fadeOut` says. */
  sizeOverLife: null as 'none' | 'shrink' | 'grow' | 'pulse' | null,
  /** Percent at the end of a life; without it, as `fadeOut` says. */
  opacityEnd: null as number | null,
  colors: ['#ffffff'] as readonly string[],
  colorStops: [] as readonly ColorStop[],
  layerMapColors: [] as readonly string[],
  shape: 'circle',
  /** Percent. */
  opacity: 100,
  fadeOut: true,
  seed: 42,
  emitterType: 'point',
  emitterWidth: 0,
  emitterHeight: 0,
  emitterDepth: 0,
  speedZ: 0,
  gravityZ: 0,
  turbulence: 0,
  floorY: null as number | null,
  bounceCoeff: 0.5,
  wallBounds: null as { left: number; right: number } | null,
  velocityAlign: false,
  forceFields: [] as readonly ForceField[],
  /** Percent of speed lost each second. */
  airResistance: 0,
  mass: 1,
  massVariation: 0,
  depthSort: false,
  textureUrl: null as string | null,
}

/** The `particleEmitter` of a shape clip. */
export type ParticleEmitter = typeof DEFAULTS & {
  /** Bursts at the end of each particle's life. */
  subEmitters: Partial<ParticleEmitter> | null
}

/** A copy with the default of everything that is missing; a 0 stays a 0. */
export function completeEmitter(settings: Partial<ParticleEmitter> = {}): ParticleEmitter {
  const given = Object.entries(settings).filter(([, value]) => value !== undefined && value !== null)
  return structuredClone({ ...DEFAULTS, subEmitters: null, ...Object.fromEntries(given) })
}
