export { CompositorPreview } from './CompositorPreview'
export { placedLayers } from './placedLayers'
