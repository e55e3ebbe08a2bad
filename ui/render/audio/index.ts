export {
  buildEffectChain,
  type EffectChain,
  effectMemory,
  hasAudioEffects,
  prepareEffects,
} from './chain'
export { pitchShiftOf } from './pitch'
export { PITCH_DELAY, PitchShifter } from './pitch/shifter'
export * from './saturation'
export type { ClipAudioEffects } from './types'
