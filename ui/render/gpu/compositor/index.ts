export { CompositorEngine } from './engine'
export { COMPOSITOR_BLEND_INDEX, type CompositorLayer, DEFAULT_LAYER_FX, type LayerFx } from './layerFx'
