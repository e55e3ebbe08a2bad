export { collectExtensionFields, loadExtensionFields } from '@/common/project'
export * from './context'
export { createEditorHistory } from './history/history'
export { isSameWork } from './history/kept'
export { historyActionLabel, historyCoalesceKey } from './history/labels'
export * from './ops/preview-zoom'
export { linkedAudioClipFor } from './ops/sound'
export { editorInitialState, editorReducer, syncedReducer } from './reducer/reducer'
export {
  type ActionPayload,
  type ActionType,
  action,
  editorActions,
  type TypedAction,
} from './reducer/table'
