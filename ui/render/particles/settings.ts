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

/** The `particleEmitter` of a shape clip. Places are pixels from the emitter, angles degrees, 0 right and 90 down. */
export interface ParticleEmitter {
  /** Particles a second. */
  count: number
  /** Pixels a second. */
  speed: number
  /** Seconds. */
  lifetime: number
  /** Width of the cone. */
  spread: number
  direction: number
  /** Pixels a second, each second. */
  gravity: number
  windX: number
  windY: number
  size: number
  sizeVariation: number
  /** Share by which speeds differ. */
  speedVariation: number
  /** How the size changes over a particle's life; without it, as `fadeOut` says. */
  sizeOverLife: 'none' | 'shrink' | 'grow' | 'pulse' | null
  /** Percent at the end of a life; without it, as `fadeOut` says. */
  opacityEnd: number | null
  colors: readonly string[]
  colorStops: readonly ColorStop[]
  layerMapColors: readonly string[]
  shape: string
  /** Percent. */
  opacity: number
  fadeOut: boolean
  seed: number
  emitterType: string
  emitterWidth: number
  emitterHeight: number
  emitterDepth: number
  speedZ: number
  gravityZ: number
  turbulence: number
  floorY: number | null
  bounceCoeff: number
  wallBounds: { left: number; right: number } | null
  velocityAlign: boolean
  forceFields: readonly ForceField[]
  /** Percent of speed lost each second. */
  airResistance: number
  mass: number
  massVariation: number
  depthSort: boolean
  /** Bursts at the end of each particle's life. */
  subEmitters: Partial<ParticleEmitter> | null
  textureUrl: string | null
}

const DEFAULTS: ParticleEmitter = {
  count: 20,
  speed: 100,
  lifetime: 2,
  spread: 360,
  direction: 270,
  gravity: 0,
  windX: 0,
  windY: 0,
  size: 5,
  sizeVariation: 0.3,
  speedVariation: 0.3,
  sizeOverLife: null,
  opacityEnd: null,
  colors: ['#ffffff'],
  colorStops: [],
  layerMapColors: [],
  shape: 'circle',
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
  floorY: null,
  bounceCoeff: 0.5,
  wallBounds: null,
  velocityAlign: false,
  forceFields: [],
  airResistance: 0,
  mass: 1,
  massVariation: 0,
  depthSort: false,
  subEmitters: null,
  textureUrl: null,
}

/** A copy with the default of everything that is missing; a 0 stays a 0. */
export function completeEmitter(settings: Partial<ParticleEmitter> = {}): ParticleEmitter {
  const given = Object.entries(settings).filter(([, value]) => value !== undefined && value !== null)
  return structuredClone({ ...DEFAULTS, ...Object.fromEntries(given) })
}
