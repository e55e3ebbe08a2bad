export {
  applyColorSpaceConversion,
  buildColorSpaceShader,
  type ColorSpace,
  type ToneMap,
} from './color-space'
export { applyGradingPipeline, type GradingRecord, uploadLUT } from './grading-pipeline'
export { getGlEffectDefinition, glEffectDefinitions, isGpuEffect, registerCustomShader } from './registry'
export { GLRenderer, type GlInstance } from './renderer'
export type {
  GlEffectDefinition,
  GlEffectInputs,
  GlEffectTexture,
  GlEffectUniform,
  TexturePixels,
  TextureSource,
} from './types'
