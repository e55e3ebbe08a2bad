export * from './context'
export { createEditorHistory } from './history/history'
export { isSameWork } from './history/kept'
export { historyActionLabel, historyCoalesceKey } from './history/labels'
export { editorInitialState, editorReducer, syncedReducer } from './reducer/reducer'
export {
  type ActionPayload,
  type ActionType,
  action,
  editorActions,
  type TypedAction,
} from './reducer/table'
