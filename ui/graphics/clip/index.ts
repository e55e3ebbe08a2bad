export { buildInsertGraphicActions, resizedClip } from './asLayers'
