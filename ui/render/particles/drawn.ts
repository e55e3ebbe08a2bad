import type { ParticleEmitter } from './settings'

/** The emitter of a shape as people set it: other names, and differences in the unit of the value itself. */
export const DRAWN_EMITTER = {
  /** Particles a second. */
  rate: 20,
  lifetime: 2,
  emitterType: 'point',
  emitterWidth: 100,
  emitterHeight: 50,
  speed: 80,
  speedVariance: 20,
  direction: -90,
  spread: 45,
  gravity: 50,
  shape: 'circle',
  size: 6,
  sizeVariance: 3,
  sizeOverLife: 'none',
  color: '#ffffff',
  colorEnd: '#ff6600',
  opacity: 100,
  opacityEnd: 0,
}

export type DrawnEmitter = typeof DRAWN_EMITTER

/** Which of the names only the system itself has. */
const OWN_NAMES = ['count', 'colors', 'colorStops', 'sizeVariation', 'layerMapColors']

/** What the particle system reads, from either form that projects hold. */
export function emitterSettings(
  stored: Partial<DrawnEmitter> | Partial<ParticleEmitter>,
): Partial<ParticleEmitter> {
  if (OWN_NAMES.some((name) => name in stored)) return stored as Partial<ParticleEmitter>
  const given = Object.entries(stored).filter(([, value]) => value !== undefined && value !== null)
  const emitter: DrawnEmitter = { ...DRAWN_EMITTER, ...Object.fromEntries(given) }
  const { rate, speedVariance, sizeVariance, color, colorEnd, emitterType, ...same } = emitter
  return {
    ...same,
    count: rate,
    emitterType: emitterType === 'rect' ? 'box' : emitterType,
    speedVariation: emitter.speed ? speedVariance / emitter.speed : 0,
    sizeVariation: emitter.size ? sizeVariance / emitter.size : 0,
    sizeOverLife: emitter.sizeOverLife as ParticleEmitter['sizeOverLife'],
    colorStops: [
      { t: 0, color },
      { t: 1, color: colorEnd },
    ],
  }
}
