export * from './context'
export { editorInitialState, editorReducer, syncedReducer } from './reducer/reducer'
export {
  type ActionPayload,
  type ActionType,
  action,
  editorActions,
  type TypedAction,
} from './reducer/table'
