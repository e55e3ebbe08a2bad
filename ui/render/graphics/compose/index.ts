export { CanvasLayerCompositor, type SkippedLayer } from './canvasCompositor'
