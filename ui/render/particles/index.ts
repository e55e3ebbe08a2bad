export type { Particle } from './particles'
export type { ParticleEmitter } from './settings'
export { type ParticleCamera, ParticleSystem } from './system'
