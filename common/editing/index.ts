export { hasPlace } from './actions/props'
export * from './cleanup'
export { type DryRun, type DryRunResult, type DryRunStep, dryRun } from './dryRun/simulate'
export { type Validation, validateTimeline } from './dryRun/validate'
export { buildInsertGraphicActions, resizedClip } from './graphicLayers'
export type { EditOptions, EditorHistory, Gesture, HistoryEntry } from './history/editorHistory'
export { createEditorHistory } from './history/history'
export { isSameWork, restoreState } from './history/kept'
export { historyActionLabel, historyCoalesceKey } from './history/labels'
export { insertGraphicClipActions } from './insertGraphic'
export type { OpenProject } from './openProject'
export { isThroughEdit } from './ops/join'
export { sourceLengthOf } from './ops/limits'
export { isBoundToPicture, withLinkedSounds, withoutFollowers } from './ops/links'
export { isClipLocked, isHeld } from './ops/locks'
export { freeOffset, nearestFree, placeClip } from './ops/place'
export { simplifyPolyline } from './ops/polyline'
export { withoutRunMarks } from './ops/runMarks'
export { seamSnap } from './ops/seam'
export { hasSoundBeside } from './ops/sound'
export { resolveSourceEdit } from './ops/sourceEdit'
export { textAbovePlates } from './ops/textAbovePlates'
export type { ActionDefinition } from './reducer/definition'
export { editorInitialState, editorReducer, isHeldByLock, syncedReducer } from './reducer/reducer'
export {
  type ActionPayload,
  type ActionType,
  actionWith,
  type EditorAction,
  editorActions,
} from './reducer/table'
export { describeAction, describeChanges } from './review/describe'
export { timelineFingerprint } from './review/fingerprint'
export { createShadow, isOffScreen, markOffScreen, type ShadowProject } from './review/shadow'
