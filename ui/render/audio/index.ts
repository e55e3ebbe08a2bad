export {
  buildEffectChain,
  type EffectChain,
  effectDelay,
  effectMemory,
  hasAudioEffects,
  prepareEffects,
} from './chain'
export * from './saturation'
export type { ClipAudioEffects } from './types'
