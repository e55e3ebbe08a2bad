export { DRAWN_EMITTER, type DrawnEmitter, emitterSettings } from './drawn'
export { ParticleSystem } from './system'
