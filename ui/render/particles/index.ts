export type { Particle } from './particles'
export type { ParticleEmitter } from './settings'
export { ParticleSystem } from './system'
