export * from './balance'
export {
  AUDIO_BLOCK,
  buildEffectChain,
  type EffectChain,
  effectMemory,
  hasAudioEffects,
  prepareEffects,
} from './chain'
export * from './clips'
export { withMakeup } from './clips/makeup'
export * from './saturation'
export type { ClipAudioEffects } from './types'
