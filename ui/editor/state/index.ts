export { collectExtensionFields, loadExtensionFields } from '@/common/project'
export * from './context'
export { createEditorHistory } from './history/history'
export { isSameWork } from './history/kept'
export { historyActionLabel, historyCoalesceKey } from './history/labels'
export { freeStart, placeClip } from './ops/place'
export { simplifyPolyline } from './ops/polyline'
export { SEAM_SNAP_S, seamSnap } from './ops/seam'
export { linkedAudioClipFor } from './ops/sound'
export {
  resolveSourceEdit,
  type SourceEdit,
  type SourceEditOptions,
} from './ops/source-edit'
export { keepEffectLists } from './reducer/effect-lists'
export { editorInitialState, editorReducer, syncedReducer } from './reducer/reducer'
export {
  type ActionPayload,
  type ActionType,
  action,
  editorActions,
  type TypedAction,
} from './reducer/table'
