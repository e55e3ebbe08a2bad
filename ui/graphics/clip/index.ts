export { buildInsertGraphicActions, resizedClip } from './asLayers'
export { insertGraphicClipActions } from './insert'
export { loadSavedGraphic } from './saved'
