export { applyColorSpaceConversion } from './colorSpace'
export {
  COMPOSITOR_BLEND_INDEX,
  CompositorEngine,
  type CompositorLayer,
  DEFAULT_LAYER_FX,
  type LayerFx,
} from './compositor'
export { applyGradingPipeline, uploadLUT } from './gradingPipeline'
export { getGlEffectDefinition, glEffectDefinitions } from './registry'
export { GLRenderer } from './renderer'
export type { GlEffectDefinition, GlEffectInputs, GlEffectUniform } from './types'
