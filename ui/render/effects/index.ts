export {
  type ClipPicture,
  type DrawnEffects,
  earlierFramesOf,
  readPixels,
  renderClipEffects,
} from './clip-effects'
export { hexToRgb } from './colours'
export { masksOnPicture } from './masks'
export { cpuEffectRenderers, type EffectSide, effectSide } from './registry'
export { applyEffectStack, type EffectStackOptions } from './stack'
export type { CpuEffect, CpuEffects, CpuFrame, DepthMapProps, EffectFrame, Pixels } from './types'
