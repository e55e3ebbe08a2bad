import { DEFAULT_LOUDNESS_TARGET } from './audio'
import { MAIN_COMPOSITION_ID } from './composition'
import {
  defaultCanvasSettings,
  defaultTracks,
  mainComposition,
  noStream,
  ROOT_BIN_ID,
  rootBin,
} from './defaults'
import type { EditorState } from './state'

/**
 * - `content`: the work itself. A step of the history brings it back, and a change of it is unsaved work.
 * - `selection`: goes back with a step, but is no work of its own.
 * - `view`: how the project is looked at; undo leaves it alone.
 * - `session`: reports, tools and clipboards; gone when the project closes.
 */
export type FieldKind = 'content' | 'selection' | 'view' | 'session'

export interface FieldRule<T = unknown> {
  kind: FieldKind
  /** Made fresh for each project; undefined leaves the field out. */
  initial: () => T | undefined
  /** Under its own name in the timeline file, or beside the others that the host stores untouched. */
  saved?: 'file' | 'extension'
  /** The preview reads it, so a film needs it too. */
  film?: true
}

const no = () => false
const yes = () => true
const none = () => null
const zero = () => 0
const unset = () => undefined
const emptyList = () => []
const emptyRecord = () => ({})

/** Every field of the open project. Saving, loading, "unsaved", undo and export read nothing else. */
export const STATE_FIELDS = {
  projectName: { kind: 'content', saved: 'file', initial: () => 'Untitled' },
  fps: { kind: 'content', saved: 'file', initial: () => 30 },
  media: { kind: 'content', saved: 'file', initial: emptyList },
  tracks: { kind: 'content', saved: 'file', initial: defaultTracks },
  compositions: {
    kind: 'content',
    saved: 'extension',
    film: true,
    initial: () => [mainComposition(defaultTracks())],
  },
  projectDuration: { kind: 'content', saved: 'file', initial: zero },
  markers: { kind: 'content', saved: 'file', film: true, initial: emptyList },
  linkedPairs: { kind: 'content', saved: 'file', initial: emptyList },
  trackControls: {
    kind: 'content',
    saved: 'file',
    film: true,
    initial: () => ({
      t1: { muted: false, solo: false, locked: false, syncLock: false, height: 80 },
      t2: { muted: false, solo: false, locked: false, syncLock: false, height: 56 },
    }),
  },
  canvasSettings: { kind: 'content', saved: 'file', initial: defaultCanvasSettings },
  /** The canvas sizes follow `canvasSettings`. */
  canvasWidth: { kind: 'content', initial: () => 1920 },
  canvasHeight: { kind: 'content', initial: () => 1080 },
  timelineInPoint: { kind: 'content', saved: 'file', initial: none },
  timelineOutPoint: { kind: 'content', saved: 'file', initial: none },
  captionExportMode: { kind: 'content', saved: 'file', initial: none },
  backgroundExportQueue: { kind: 'content', saved: 'file', initial: emptyList },
  loudnessTarget: {
    kind: 'content',
    saved: 'file',
    initial: () => ({ ...DEFAULT_LOUDNESS_TARGET }),
  },

  backgroundLayers: { kind: 'content', saved: 'extension', film: true, initial: emptyList },
  mediaBins: { kind: 'content', saved: 'extension', initial: () => [rootBin()] },
  smartBins: { kind: 'content', saved: 'extension', initial: emptyList },
  masterVolume: { kind: 'content', saved: 'extension', film: true, initial: () => 100 },
  projectNotes: { kind: 'content', saved: 'extension', initial: () => '' },
  sourceMarks: { kind: 'content', saved: 'extension', initial: emptyRecord },
  graphicDocument: { kind: 'content', saved: 'extension', film: true, initial: none },
  essentialGraphics: { kind: 'content', saved: 'extension', initial: emptyList },
  masterTextStyles: { kind: 'content', saved: 'extension', initial: emptyList },
  reviewComments: { kind: 'content', saved: 'extension', initial: emptyList },
  transcripts: { kind: 'content', saved: 'extension', initial: emptyRecord },
  workAreaIn: { kind: 'content', saved: 'extension', initial: zero },
  workAreaOut: { kind: 'content', saved: 'extension', initial: none },
  workAreaEnabled: { kind: 'content', saved: 'extension', initial: no },
  submixBuses: { kind: 'content', saved: 'extension', film: true, initial: emptyList },
  masterBusEffects: {
    kind: 'content',
    saved: 'extension',
    film: true,
    initial: () => ({ inserts: [null, null, null, null, null] }),
  },
  outputChannelLayout: { kind: 'content', saved: 'extension', initial: () => 'stereo' },
  audioOutputRouting: { kind: 'content', saved: 'extension', initial: emptyRecord },
  lutTables: { kind: 'content', saved: 'extension', film: true, initial: emptyRecord },
  linearLightWorkflow: { kind: 'content', saved: 'extension', film: true, initial: no },
  frameBlendingEnabled: { kind: 'content', saved: 'extension', film: true, initial: no },
  timelineColorPipeline: { kind: 'content', saved: 'extension', initial: () => 'sdr' },
  colorPipeline: {
    kind: 'content',
    saved: 'extension',
    initial: () => ({ workingSpace: 'rec709', outputSpace: 'rec709', viewTransform: 'none' }),
  },
  hdrSettings: { kind: 'content', saved: 'extension', initial: unset },
  environmentMap: { kind: 'content', saved: 'extension', film: true, initial: unset },
  guides: { kind: 'content', saved: 'extension', initial: unset },
  primaryCaptionLanguage: { kind: 'content', saved: 'extension', initial: () => 'de' },
  trackTargets: {
    kind: 'content',
    saved: 'extension',
    initial: () => ({ video: null, audio: null, v1: null, v2: null, a1: null, a2: null }),
  },

  activeCompositionId: { kind: 'selection', initial: () => MAIN_COMPOSITION_ID },
  openCompositionIds: { kind: 'selection', initial: () => [MAIN_COMPOSITION_ID] },
  compositionStack: { kind: 'selection', initial: emptyList },
  selectedClipId: { kind: 'selection', saved: 'file', initial: none },
  selectedClipIds: { kind: 'selection', initial: emptyList },
  selectedKeyframe: { kind: 'selection', initial: none },
  selectedGap: { kind: 'selection', initial: none },
  soloEditClipId: { kind: 'selection', initial: none },
  soloClipId: { kind: 'selection', initial: none },
  pancakeSecondarySelectedClipId: { kind: 'selection', initial: unset },
  lastEditedTrackByType: {
    kind: 'selection',
    initial: () => ({ video: null, audio: null, text: null, sticker: null }),
  },

  snapping: { kind: 'view', saved: 'file', initial: yes },
  rippleMode: { kind: 'view', saved: 'file', initial: no },
  zoom: { kind: 'view', saved: 'file', initial: () => 50 },
  scrollPosition: { kind: 'view', saved: 'file', initial: zero },
  playheadPosition: { kind: 'view', saved: 'file', initial: zero },
  timelineDisplayMode: { kind: 'view', saved: 'file', initial: () => 'timecode' },
  loopPlayback: { kind: 'view', saved: 'file', initial: no },
  autoKeyframe: { kind: 'view', saved: 'extension', initial: no },
  editMode: { kind: 'view', saved: 'extension', initial: () => 'overwrite' },
  linkedSelectionEnabled: { kind: 'view', saved: 'extension', initial: yes },
  selectDuplicatesEnabled: { kind: 'view', saved: 'extension', initial: no },
  responsiveDesignMode: { kind: 'view', saved: 'extension', initial: no },
  audioScrubEnabled: { kind: 'view', saved: 'extension', initial: yes },
  toolbarConfig: { kind: 'view', saved: 'extension', initial: () => ({ hiddenGroups: [] }) },
  shyMode: { kind: 'view', saved: 'extension', initial: no },
  showSafeMargins: { kind: 'view', saved: 'extension', initial: no },
  safeAreas: {
    kind: 'view',
    saved: 'extension',
    initial: () => ({ actionSafe: false, titleSafe: false, ruleOfThirds: false, centerCross: false }),
  },
  showTimecodeOverlay: { kind: 'view', saved: 'extension', initial: no },
  timecodeOverlayPosition: { kind: 'view', saved: 'extension', initial: () => 'top-left' },
  gridVisible: { kind: 'view', saved: 'extension', initial: no },
  gridSnap: { kind: 'view', saved: 'extension', initial: no },
  gridSpacing: { kind: 'view', saved: 'extension', initial: () => 50 },
  rulersVisible: { kind: 'view', saved: 'extension', initial: unset },
  transparencyGrid: { kind: 'view', saved: 'extension', initial: no },
  captionPreviewVisible: { kind: 'view', saved: 'extension', initial: unset },
  captionSafeZoneVisible: { kind: 'view', saved: 'extension', initial: unset },
  activeCaptionLanguage: { kind: 'view', saved: 'extension', initial: () => 'de' },
  multicamCrossfadeFrames: { kind: 'view', saved: 'extension', initial: unset },
  workspaces: { kind: 'view', saved: 'extension', initial: emptyRecord },
  activeWorkspace: { kind: 'view', saved: 'extension', initial: none },
  pancakeTimeline: {
    kind: 'view',
    initial: () => ({ enabled: false, secondaryCompositionId: null, splitRatio: 0.5 }),
  },
  gpuCompositor: { kind: 'view', saved: 'extension', film: true, initial: no },
  rendererType: { kind: 'view', saved: 'extension', initial: () => 'classic' },
  hdrPreviewMode: { kind: 'view', saved: 'extension', initial: () => 'auto' },
  hdrToneMapOperator: { kind: 'view', saved: 'extension', initial: () => 'aces' },
  hdrExposure: { kind: 'view', saved: 'extension', initial: () => 1 },
  proxyMode: { kind: 'view', saved: 'extension', initial: () => 'full' },
  proxyPreferences: {
    kind: 'view',
    saved: 'extension',
    initial: () => ({ enabled: true, thresholdWidth: 1920, thresholdHeight: 1080, profile: '720p' }),
  },
  ingestSettings: { kind: 'view', saved: 'extension', initial: unset },
  frameioAssetId: { kind: 'view', saved: 'extension', initial: none },
  /** Saved under the names that it holds. */
  later: { kind: 'view', initial: unset },

  toolMode: { kind: 'session', initial: () => 'select' },
  textEditingClipId: { kind: 'session', initial: none },
  cropEditingClipId: { kind: 'session', initial: none },
  trimMonitor: { kind: 'session', initial: none },
  trimMode: {
    kind: 'session',
    initial: () => ({ active: false, clipId: null, edge: null, trackId: null }),
  },
  effectsPreview: {
    kind: 'session',
    initial: () => ({ clipId: null, effectId: null, params: null, active: false }),
  },
  chromaPickerActive: { kind: 'session', initial: no },
  maskEditingActive: { kind: 'session', initial: no },
  bezierMaskEditingActive: { kind: 'session', initial: no },
  textPathEditingActive: { kind: 'session', initial: unset },
  motionSketchActive: { kind: 'session', initial: unset },
  hslQualifierPicking: { kind: 'session', initial: unset },
  hslShowKey: { kind: 'session', initial: unset },
  clipboard: { kind: 'session', initial: none },
  clipboardOrigin: { kind: 'session', initial: unset },
  colorClipboard: { kind: 'session', initial: unset },
  audioOutputDeviceId: { kind: 'session', initial: unset },
  seekRequest: { kind: 'session', initial: unset },
  showGraphEditor: { kind: 'session', initial: no },
  showSpeedRampEditor: { kind: 'session', initial: no },
  showFindReplace: { kind: 'session', initial: no },
  multiViewActive: { kind: 'session', initial: no },
  highlightedMediaId: { kind: 'session', initial: none },
  referenceMonitorVisible: { kind: 'session', initial: no },
  previewZoom: { kind: 'session', initial: unset },
  previewPan: { kind: 'session', initial: unset },
  regionOfInterest: { kind: 'session', initial: unset },
  snapshotCompareMode: { kind: 'session', initial: unset },
  activeBinId: { kind: 'session', initial: () => ROOT_BIN_ID },
  ramPreviewRange: { kind: 'session', initial: none },
  ramPreviewBuilding: { kind: 'session', initial: no },
  renderPreviewSegments: { kind: 'session', initial: emptyList },
  trackingPoints: { kind: 'session', initial: emptyList },
  trackingResults: { kind: 'session', initial: emptyList },
  isTracking: { kind: 'session', initial: no },
  trackingProgress: { kind: 'session', initial: zero },
  trackPhase: { kind: 'session', initial: () => 'idle' },
  trackTargetClipId: { kind: 'session', initial: none },
  trackTargetMaskId: { kind: 'session', initial: unset },
  planarTrackingActive: { kind: 'session', initial: unset },
  colorCompareMode: { kind: 'session', initial: none },
  comparisonMode: { kind: 'session', initial: none },
  comparisonSplit: { kind: 'session', initial: () => 0.5 },
  comparisonReferenceFrame: { kind: 'session', initial: none },
  reviewMode: { kind: 'session', initial: no },
  /** The user's own effect lists; they belong to no project. */
  effectFavorites: { kind: 'session', initial: emptyList },
  effectRecent: { kind: 'session', initial: emptyList },
  effectPresets: { kind: 'session', initial: emptyList },
  growingFiles: { kind: 'session', initial: emptyRecord },
  backgroundExportStatus: { kind: 'session', initial: none },
  streaming: { kind: 'session', initial: noStream },
  externalDisplay: { kind: 'session', initial: () => ({ enabled: false, displayId: null }) },
  sourceMediaId: { kind: 'session', initial: unset },
  graphicMigrationWarnings: { kind: 'session', initial: unset },
  multicamRecording: { kind: 'session', initial: unset },
  clipLocks: { kind: 'session', initial: unset },
  conflictInfo: { kind: 'session', initial: unset },
  collaborators: { kind: 'session', initial: unset },
  collaborationConnected: { kind: 'session', initial: unset },
} satisfies { [Field in keyof Required<EditorState>]: FieldRule<EditorState[Field]> }

type Fields = typeof STATE_FIELDS
export type StateField = keyof Fields

type FieldWith<Rule> = { [Field in StateField]: Fields[Field] extends Rule ? Field : never }[StateField]

export type FileField = FieldWith<{ saved: 'file' }>
export type ExtensionField = FieldWith<{ saved: 'extension' }>
export type FilmField = FieldWith<{ film: true }>

const entries = Object.entries(STATE_FIELDS) as [StateField, FieldRule][]
const fieldsWith = <Field extends StateField>(fits: (rule: FieldRule) => boolean) =>
  entries.filter(([, rule]) => fits(rule)).map(([field]) => field) as Field[]

export const FILE_FIELDS = fieldsWith<FileField>(({ saved }) => saved === 'file')
export const EXTENSION_FIELDS = fieldsWith<ExtensionField>(({ saved }) => saved === 'extension')
export const FILM_FIELDS = fieldsWith<FilmField>(({ film }) => film === true)
/** What a person would miss. */
export const CONTENT_FIELDS = fieldsWith(({ kind }) => kind === 'content')
/** What people look at and have chosen, which is no work. */
export const LOOK_FIELDS = fieldsWith(({ kind }) => kind !== 'content')
/** What undo leaves as it is now. */
export const KEPT_FIELDS = fieldsWith(({ kind }) => kind === 'view' || kind === 'session')

/** The value as saved, or a fresh one where it is missing or of another kind: files come from everywhere. */
export function savedOrInitial<Field extends StateField>(field: Field, saved: unknown): EditorState[Field] {
  const initial = (STATE_FIELDS[field] as FieldRule<EditorState[Field]>).initial()
  if (saved === undefined || saved === null) return initial as EditorState[Field]
  const isOther =
    initial !== undefined &&
    initial !== null &&
    (typeof saved !== typeof initial || Array.isArray(saved) !== Array.isArray(initial))
  return (isOther ? initial : saved) as EditorState[Field]
}
