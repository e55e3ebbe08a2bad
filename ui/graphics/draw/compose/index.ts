export type { SkippedLayer } from './canvasCompositor'
export { LayerCompositorHost } from './host'
