/*
 * Builds the actions that do no more than write one field of the editor state. Three tables say
 * which field an action writes: switches negate it, setters store the whole payload, and the third
 * kind stores one named part of the payload. The tables are turned into reducers at load time, and
 * the mapped types read the same tables to give each action its payload type. A new row therefore
 * brings both its reducer and its type.
 */
import type { EditorState } from '@/common/project'
import { type ActionDefinition, silent, type UndoRule } from '../reducer/definition'

/**
 * The const tables are checked against this with satisfies, so a misspelt field fails to compile
 * while the literal names survive for the mapped types below. In both tables that use it, the rows
 * with the undo rule "step" carry a label and those with "none" do not.
 */
type Row<Field extends keyof EditorState = keyof EditorState> = readonly [
  field: Field,
  undo: UndoRule,
  label?: string,
]

/** Switches: each action flips one field; a missing field counts as off. */
const TOGGLES = {
  TOGGLE_SNAP: ['snapping', 'step', 'Snap'],
  TOGGLE_RIPPLE: ['rippleMode', 'step', 'Ripple'],
  TOGGLE_FIND_REPLACE: ['showFindReplace', 'none'],
  TOGGLE_GRAPH_EDITOR: ['showGraphEditor', 'none'],
  TOGGLE_SPEED_RAMP_EDITOR: ['showSpeedRampEditor', 'none'],
  TOGGLE_MULTI_VIEW: ['multiViewActive', 'none'],
  TOGGLE_SAFE_MARGINS: ['showSafeMargins', 'none'],
  TOGGLE_TIMECODE_OVERLAY: ['showTimecodeOverlay', 'none'],
  TOGGLE_LINKED_SELECTION: ['linkedSelectionEnabled', 'none'],
  TOGGLE_SELECT_DUPLICATES: ['selectDuplicatesEnabled', 'none'],
  TOGGLE_AUTO_KEYFRAME: ['autoKeyframe', 'step', 'Auto-Keyframe'],
  TOGGLE_COMP_FRAME_BLENDING: ['frameBlendingEnabled', 'step', 'Frame-Mischung der Komposition'],
  TOGGLE_RULERS: ['rulersVisible', 'none'],
  TOGGLE_GRID: ['gridVisible', 'none'],
  TOGGLE_GRID_SNAP: ['gridSnap', 'none'],
  TOGGLE_RESPONSIVE_DESIGN_MODE: ['responsiveDesignMode', 'none'],
  TOGGLE_REFERENCE_MONITOR: ['referenceMonitorVisible', 'none'],
  TOGGLE_TRANSPARENCY_GRID: ['transparencyGrid', 'none'],
  TOGGLE_CAPTION_PREVIEW: ['captionPreviewVisible', 'none'],
  TOGGLE_CAPTION_SAFE_ZONE: ['captionSafeZoneVisible', 'none'],
  TOGGLE_GPU_COMPOSITOR: ['gpuCompositor', 'none'],
  TOGGLE_LOOP_PLAYBACK: ['loopPlayback', 'none'],
} as const satisfies Record<string, Row>

/** Each action puts its payload into one field as it is. */
const SETTERS = {
  SET_PROJECT_NAME: ['projectName', 'step', 'Projekt umbenennen'],
  SET_SOLO_EDIT_CLIP: ['soloEditClipId', 'step', 'Clip einzeln bearbeiten'],
  SET_TIMECODE_OVERLAY_POSITION: ['timecodeOverlayPosition', 'none'],
  SET_EDIT_MODE: ['editMode', 'none'],
  SET_REGION_OF_INTEREST: ['regionOfInterest', 'none'],
  SET_GUIDES: ['guides', 'step', 'Hilfslinien'],
  SET_LINEAR_LIGHT: ['linearLightWorkflow', 'step', 'Lineares Licht'],
  SET_TIMELINE_COLOR_PIPELINE: ['timelineColorPipeline', 'step', 'Farbverarbeitung'],
  SET_SNAPSHOT_MODE: ['snapshotCompareMode', 'none'],
  SET_ZOOM: ['zoom', 'none'],
  SET_SCROLL_POSITION: ['scrollPosition', 'none'],
  SET_PLAYHEAD_POSITION: ['playheadPosition', 'none'],
  SET_CHROMA_PICKER: ['chromaPickerActive', 'none'],
  SET_HSL_QUALIFIER_PICKING: ['hslQualifierPicking', 'none'],
  SET_HSL_SHOW_KEY: ['hslShowKey', 'none'],
  SET_MASK_EDITING: ['maskEditingActive', 'none'],
  SET_BEZIER_MASK_EDITING: ['bezierMaskEditingActive', 'none'],
  SET_TEXT_PATH_EDITING: ['textPathEditingActive', 'none'],
  SET_AUDIO_OUTPUT_DEVICE: ['audioOutputDeviceId', 'none'],
  SET_MOTION_SKETCH: ['motionSketchActive', 'none'],
  SET_ENVIRONMENT_MAP: ['environmentMap', 'step', 'Umgebungsbild'],
  SET_ACTIVE_BIN: ['activeBinId', 'none'],
  SET_COMPARISON_MODE: ['comparisonMode', 'none'],
  SET_CAPTION_EXPORT_MODE: ['captionExportMode', 'none'],
  SET_PRIMARY_CAPTION_LANGUAGE: ['primaryCaptionLanguage', 'step', 'Hauptsprache der Untertitel'],
  SET_HDR_SETTINGS: ['hdrSettings', 'step', 'HDR-Einstellungen'],
  SET_FRAMEIO_ASSET_ID: ['frameioAssetId', 'none'],
  SHOW_CONFLICT_DIALOG: ['conflictInfo', 'none'],
  UPDATE_CLIP_LOCKS: ['clipLocks', 'none'],
  SET_COMPARISON_SPLIT: ['comparisonSplit', 'none'],
  SET_TOOLBAR_CONFIG: ['toolbarConfig', 'none'],
  SET_TRIM_MONITOR: ['trimMonitor', 'none'],
  SET_INGEST_SETTINGS: ['ingestSettings', 'none'],
  SET_COLLABORATORS: ['collaborators', 'none'],
} as const satisfies Record<string, Row>

/** Each action puts the part of its payload that has this name into one field of the view. */
const PARTS = {
  SET_TIMELINE_DISPLAY_MODE: ['timelineDisplayMode', 'mode'],
  SET_CROP_EDITING_CLIP: ['cropEditingClipId', 'clipId'],
  SET_COMPARISON_REFERENCE: ['comparisonReferenceFrame', 'frame'],
  SET_RAM_PREVIEW_BUILDING: ['ramPreviewBuilding', 'building'],
  SET_RAM_PREVIEW_RANGE: ['ramPreviewRange', 'range'],
  SET_RENDER_PREVIEW_SEGMENTS: ['renderPreviewSegments', 'segments'],
  SET_TRACK_PHASE: ['trackPhase', 'phase'],
  REVEAL_IN_PROJECT: ['highlightedMediaId', 'mediaId'],
  SET_COLLABORATION_STATE: ['collaborationConnected', 'connected'],
} as const satisfies Record<string, readonly [keyof EditorState, string]>

/**
 * A switch takes no payload; its next value comes from the state alone.
 */
type Toggles = { [Type in keyof typeof TOGGLES]: ActionDefinition<void> }
/**
 * Index 0 of a row is its field, so the payload has exactly that field's type: SET_ZOOM takes
 * whatever EditorState declares for zoom.
 */
type Setters = {
  [Type in keyof typeof SETTERS]: ActionDefinition<EditorState[(typeof SETTERS)[Type][0]]>
}

/**
 * Here the payload is an object with one key, named by the second entry of the row.
 * SET_TRACK_PHASE takes { phase }, typed like the state's trackPhase.
 */
type Parts = {
  [Type in keyof typeof PARTS]: ActionDefinition<
    Record<(typeof PARTS)[Type][1], EditorState[(typeof PARTS)[Type][0]]>
  >
}

/**
 * The reducer copies the state and replaces one field with what next returns. A new state object
 * results even when the value is the same as before, so identity can't tell whether something
 * changed. The field name is handed to next because a switch has to read the old value.
 */
const define = (
  table: Record<string, Row>,
  next: (state: EditorState, payload: unknown, field: string) => unknown,
) =>
  Object.fromEntries(
    Object.entries(table).map(([type, [field, undo, label]]): [string, ActionDefinition] => [
      type,
      { undo, label, reduce: (state, payload) => ({ ...state, [field]: next(state, payload, field) }) },
    ]),
  )

/**
 * Object.fromEntries forgets which key has which type, so the cast at the end puts the types back
 * and the compiler doesn't check them against the reducers. An action name may stand in just one
 * table, since a later spread replaces an earlier entry of the same name. For the parts, a payload
 * without the named key stores undefined.
 */
export const fieldActions = {
  ...define(TOGGLES, (state, _, field) => !state[field as keyof EditorState]),
  ...define(SETTERS, (_, payload) => payload),
  ...Object.fromEntries(
    Object.entries(PARTS).map(([type, [field, name]]) => [
      type,
      silent((state, payload: Record<string, unknown>) => ({ ...state, [field]: payload[name] })),
    ]),
  ),
} as Toggles & Setters & Parts
