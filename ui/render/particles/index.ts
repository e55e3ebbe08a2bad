export { DRAWN_EMITTER, type DrawnEmitter, emitterSettings } from './drawn'
export type { ParticleEmitter } from './settings'
export { ParticleSystem } from './system'
