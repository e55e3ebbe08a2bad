export {
  AUDIO_BLOCK,
  buildEffectChain,
  type EffectChain,
  effectMemory,
  hasAudioEffects,
  prepareEffects,
} from './chain'
export * from './clips'
export * from './saturation'
export type { ClipAudioEffects } from './types'
