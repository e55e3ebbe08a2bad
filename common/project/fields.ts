import type { KeptLut } from '@/common/colour'
import { DEFAULT_LOUDNESS_TARGET, type LoudnessTarget } from './audio'
import type { BackgroundLayer } from './canvas'
import type { LinkedPair, TimelineClip } from './clip'
import { type Composition, MAIN_COMPOSITION_ID } from './composition'
import {
  defaultCanvasSettings,
  defaultTracks,
  mainComposition,
  noStream,
  ROOT_BIN_ID,
  rootBin,
} from './defaults'
import type { EffectPreset } from './effects'
import type { Point } from './keyframe'
import type { Marker } from './marker'
import type { MediaBin, MediaItem, SmartBin, SourceMarks } from './media'
import type {
  EssentialGraphic,
  ExportQueueEntry,
  LaterFields,
  ReviewComment,
  SafeArea,
  SeekRequest,
  SelectedKeyframe,
  TimelineDisplayMode,
  ToolMode,
  TrimEdge,
  TrimMonitor,
} from './state'
import type { TrackControls } from './track'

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
const zero = () => 0
const none = <T>(): T | null => null
const emptyList = <T>(): T[] => []
const emptyRecord = <T>(): Record<string, T> => ({})
const unset = <T>(): T | undefined => undefined
/** For a field that projects can lack. */
const optional = <T>(initial: () => T): (() => T | undefined) => initial

/** Every field of the open project. Saving, loading, "unsaved", undo and export read nothing else. */
export const STATE_FIELDS = {
  projectName: { kind: 'content', saved: 'file', initial: () => 'Untitled' },
  fps: { kind: 'content', saved: 'file', initial: () => 30 },
  media: { kind: 'content', saved: 'file', initial: emptyList<MediaItem> },
  /** Working copy of the active composition's tracks; index 0 lies on top. */
  tracks: { kind: 'content', saved: 'file', initial: defaultTracks },
  compositions: {
    kind: 'content',
    saved: 'extension',
    film: true,
    initial: (): Composition[] => [mainComposition(defaultTracks())],
  },
  /** Seconds; actions only raise it. */
  projectDuration: { kind: 'content', saved: 'file', initial: zero },
  markers: { kind: 'content', saved: 'file', film: true, initial: emptyList<Marker> },
  linkedPairs: { kind: 'content', saved: 'file', initial: emptyList<LinkedPair> },
  trackControls: {
    kind: 'content',
    saved: 'file',
    film: true,
    initial: (): TrackControls => ({
      t1: { muted: false, solo: false, locked: false, syncLock: false, height: 80 },
      t2: { muted: false, solo: false, locked: false, syncLock: false, height: 56 },
    }),
  },
  canvasSettings: { kind: 'content', saved: 'file', initial: defaultCanvasSettings },
  /** The canvas sizes follow `canvasSettings`. */
  canvasWidth: { kind: 'content', initial: () => 1920 },
  canvasHeight: { kind: 'content', initial: () => 1080 },
  timelineInPoint: { kind: 'content', saved: 'file', initial: none<number> },
  timelineOutPoint: { kind: 'content', saved: 'file', initial: none<number> },
  captionExportMode: { kind: 'content', saved: 'file', initial: optional<string | null>(() => null) },
  backgroundExportQueue: { kind: 'content', saved: 'file', initial: optional<ExportQueueEntry[]>(() => []) },
  loudnessTarget: {
    kind: 'content',
    saved: 'file',
    initial: (): LoudnessTarget => ({ ...DEFAULT_LOUDNESS_TARGET }),
  },

  backgroundLayers: { kind: 'content', saved: 'extension', film: true, initial: emptyList<BackgroundLayer> },
  mediaBins: { kind: 'content', saved: 'extension', initial: (): MediaBin[] => [rootBin()] },
  smartBins: { kind: 'content', saved: 'extension', initial: emptyList<SmartBin> },
  masterVolume: { kind: 'content', saved: 'extension', film: true, initial: optional<number>(() => 100) },
  projectNotes: { kind: 'content', saved: 'extension', initial: optional<string>(() => '') },
  sourceMarks: {
    kind: 'content',
    saved: 'extension',
    initial: optional<Record<string, SourceMarks>>(() => ({})),
  },
  graphicDocument: {
    kind: 'content',
    saved: 'extension',
    film: true,
    initial: optional<object | null>(() => null),
  },
  essentialGraphics: { kind: 'content', saved: 'extension', initial: optional<EssentialGraphic[]>(() => []) },
  masterTextStyles: { kind: 'content', saved: 'extension', initial: emptyList<unknown> },
  reviewComments: { kind: 'content', saved: 'extension', initial: emptyList<ReviewComment> },
  transcripts: { kind: 'content', saved: 'extension', initial: emptyRecord<unknown> },
  workAreaIn: { kind: 'content', saved: 'extension', initial: zero },
  workAreaOut: { kind: 'content', saved: 'extension', initial: none<number> },
  workAreaEnabled: { kind: 'content', saved: 'extension', initial: no },
  submixBuses: { kind: 'content', saved: 'extension', film: true, initial: emptyList<unknown> },
  masterBusEffects: {
    kind: 'content',
    saved: 'extension',
    film: true,
    initial: (): { inserts: (object | null)[] } => ({ inserts: [null, null, null, null, null] }),
  },
  outputChannelLayout: { kind: 'content', saved: 'extension', initial: () => 'stereo' },
  audioOutputRouting: { kind: 'content', saved: 'extension', initial: emptyRecord<unknown> },
  /** Imported look-up tables by the ids that clips' colour settings name. */
  lutTables: { kind: 'content', saved: 'extension', film: true, initial: emptyRecord<KeptLut> },
  linearLightWorkflow: { kind: 'content', saved: 'extension', film: true, initial: no },
  frameBlendingEnabled: { kind: 'content', saved: 'extension', film: true, initial: no },
  timelineColorPipeline: { kind: 'content', saved: 'extension', initial: () => 'sdr' },
  colorPipeline: {
    kind: 'content',
    saved: 'extension',
    initial: () => ({ workingSpace: 'rec709', outputSpace: 'rec709', viewTransform: 'none' }),
  },
  hdrSettings: { kind: 'content', saved: 'extension', initial: unset<unknown> },
  environmentMap: { kind: 'content', saved: 'extension', film: true, initial: unset<unknown> },
  /** Lines that the user has laid over the picture, in canvas pixels. */
  guides: {
    kind: 'content',
    saved: 'extension',
    initial: unset<
      { id: string; orientation: 'horizontal' | 'vertical'; position: number; locked?: boolean }[]
    >,
  },
  primaryCaptionLanguage: { kind: 'content', saved: 'extension', initial: () => 'de' },
  /** Source patching: lane ("video", "a1" …) → track id. */
  trackTargets: {
    kind: 'content',
    saved: 'extension',
    initial: (): Record<string, string | null> => ({
      video: null,
      audio: null,
      v1: null,
      v2: null,
      a1: null,
      a2: null,
    }),
  },

  activeCompositionId: { kind: 'selection', initial: (): string => MAIN_COMPOSITION_ID },
  /** Work goes on in it when the project is opened again; runs, which open the film itself, leave it. */
  lastCompositionId: { kind: 'selection', saved: 'extension', initial: (): string => MAIN_COMPOSITION_ID },
  openCompositionIds: { kind: 'selection', initial: (): string[] => [MAIN_COMPOSITION_ID] },
  compositionStack: { kind: 'selection', initial: emptyList<string> },
  selectedClipId: { kind: 'selection', saved: 'file', initial: none<string> },
  selectedClipIds: { kind: 'selection', initial: emptyList<string> },
  selectedKeyframe: { kind: 'selection', initial: none<SelectedKeyframe> },
  /** A time in the empty stretch of a track that is meant. */
  selectedGap: { kind: 'selection', initial: none<{ trackId: string; time: number }> },
  soloEditClipId: { kind: 'selection', initial: none<string> },
  soloClipId: { kind: 'selection', initial: none<string> },
  /** The clip selected in the second timeline. */
  pancakeSecondarySelectedClipId: { kind: 'selection', initial: unset<string | null> },
  lastEditedTrackByType: {
    kind: 'selection',
    initial: (): {
      video: string | null
      audio: string | null
      text: string | null
      sticker: string | null
    } => ({ video: null, audio: null, text: null, sticker: null }),
  },

  snapping: { kind: 'view', saved: 'file', initial: yes },
  rippleMode: { kind: 'view', saved: 'file', initial: no },
  /** Pixels per second. */
  zoom: { kind: 'view', saved: 'file', initial: () => 50 },
  scrollPosition: { kind: 'view', saved: 'file', initial: zero },
  playheadPosition: { kind: 'view', saved: 'file', initial: zero },
  timelineDisplayMode: { kind: 'view', saved: 'file', initial: (): TimelineDisplayMode => 'timecode' },
  loopPlayback: { kind: 'view', saved: 'file', initial: optional<boolean>(no) },
  autoKeyframe: { kind: 'view', saved: 'extension', initial: no },
  editMode: { kind: 'view', saved: 'extension', initial: (): 'overwrite' | 'insert' => 'overwrite' },
  linkedSelectionEnabled: { kind: 'view', saved: 'extension', initial: yes },
  selectDuplicatesEnabled: { kind: 'view', saved: 'extension', initial: no },
  responsiveDesignMode: { kind: 'view', saved: 'extension', initial: no },
  audioScrubEnabled: { kind: 'view', saved: 'extension', initial: yes },
  toolbarConfig: {
    kind: 'view',
    saved: 'extension',
    initial: (): { hiddenGroups: string[] } => ({ hiddenGroups: [] }),
  },
  shyMode: { kind: 'view', saved: 'extension', initial: no },
  showSafeMargins: { kind: 'view', saved: 'extension', initial: no },
  safeAreas: {
    kind: 'view',
    saved: 'extension',
    initial: (): Record<SafeArea, boolean> => ({
      actionSafe: false,
      titleSafe: false,
      ruleOfThirds: false,
      centerCross: false,
    }),
  },
  showTimecodeOverlay: { kind: 'view', saved: 'extension', initial: no },
  timecodeOverlayPosition: { kind: 'view', saved: 'extension', initial: () => 'top-left' },
  gridVisible: { kind: 'view', saved: 'extension', initial: no },
  gridSnap: { kind: 'view', saved: 'extension', initial: no },
  gridSpacing: { kind: 'view', saved: 'extension', initial: () => 50 },
  rulersVisible: { kind: 'view', saved: 'extension', initial: unset<boolean> },
  transparencyGrid: { kind: 'view', saved: 'extension', initial: no },
  captionPreviewVisible: { kind: 'view', saved: 'extension', initial: unset<boolean> },
  captionSafeZoneVisible: { kind: 'view', saved: 'extension', initial: unset<boolean> },
  activeCaptionLanguage: { kind: 'view', saved: 'extension', initial: () => 'de' },
  multicamCrossfadeFrames: { kind: 'view', saved: 'extension', initial: unset<number> },
  workspaces: { kind: 'view', saved: 'extension', initial: emptyRecord<unknown> },
  activeWorkspace: { kind: 'view', saved: 'extension', initial: none<string> },
  pancakeTimeline: {
    kind: 'view',
    initial: (): { enabled: boolean; secondaryCompositionId: string | null; splitRatio: number } => ({
      enabled: false,
      secondaryCompositionId: null,
      splitRatio: 0.5,
    }),
  },
  gpuCompositor: { kind: 'view', saved: 'extension', film: true, initial: no },
  rendererType: { kind: 'view', saved: 'extension', initial: () => 'classic' },
  hdrPreviewMode: { kind: 'view', saved: 'extension', initial: () => 'auto' },
  hdrToneMapOperator: { kind: 'view', saved: 'extension', initial: () => 'aces' },
  hdrExposure: { kind: 'view', saved: 'extension', initial: () => 1 },
  /** "full" plays originals, anything else proxies. */
  proxyMode: { kind: 'view', saved: 'extension', initial: (): 'full' | 'proxy' => 'full' },
  proxyPreferences: {
    kind: 'view',
    saved: 'extension',
    initial: () => ({ enabled: true, thresholdWidth: 1920, thresholdHeight: 1080, profile: '720p' }),
  },
  ingestSettings: {
    kind: 'view',
    saved: 'extension',
    initial: unset<{
      proxyEnabled?: boolean
      proxyResolution?: string
      proxyCodec?: string
      copyToProject?: boolean
    }>,
  },
  frameioAssetId: { kind: 'view', saved: 'extension', initial: none<string> },
  /** Saved under the names that it holds. */
  later: { kind: 'view', initial: unset<LaterFields> },

  toolMode: { kind: 'session', initial: (): ToolMode => 'select' },
  textEditingClipId: { kind: 'session', initial: none<string> },
  cropEditingClipId: { kind: 'session', initial: none<string> },
  trimMonitor: { kind: 'session', initial: none<TrimMonitor> },
  trimMode: {
    kind: 'session',
    initial: (): {
      active: boolean
      clipId: string | null
      edge: TrimEdge | null
      trackId: string | null
    } => ({ active: false, clipId: null, edge: null, trackId: null }),
  },
  effectsPreview: {
    kind: 'session',
    initial: (): {
      clipId: string | null
      effectId: string | null
      params: Record<string, unknown> | null
      active: boolean
    } => ({ clipId: null, effectId: null, params: null, active: false }),
  },
  chromaPickerActive: { kind: 'session', initial: no },
  maskEditingActive: { kind: 'session', initial: no },
  bezierMaskEditingActive: { kind: 'session', initial: no },
  textPathEditingActive: { kind: 'session', initial: unset<boolean> },
  motionSketchActive: { kind: 'session', initial: unset<boolean> },
  hslQualifierPicking: { kind: 'session', initial: unset<boolean> },
  hslShowKey: { kind: 'session', initial: unset<boolean> },
  clipboard: { kind: 'session', initial: none<TimelineClip[]> },
  /** The tracks and links of the copied clips, as they were then: what is cut is gone when it is pasted. */
  clipboardOrigin: {
    kind: 'session',
    initial: unset<{
      trackIds: Record<string, string>
      linkedPairs: LinkedPair[]
      mainTrackId?: string
      compositionId: string
      /** Those that begin over copied pictures of the film. */
      chapters: Marker[]
    }>,
  },
  colorClipboard: { kind: 'session', initial: unset<unknown> },
  audioOutputDeviceId: { kind: 'session', initial: unset<string | null> },
  seekRequest: { kind: 'session', initial: unset<SeekRequest> },
  showGraphEditor: { kind: 'session', initial: no },
  showSpeedRampEditor: { kind: 'session', initial: no },
  showFindReplace: { kind: 'session', initial: no },
  multiViewActive: { kind: 'session', initial: no },
  highlightedMediaId: { kind: 'session', initial: none<string> },
  referenceMonitorVisible: { kind: 'session', initial: no },
  previewZoom: { kind: 'session', initial: unset<'fit' | number> },
  previewPan: { kind: 'session', initial: unset<Point> },
  regionOfInterest: { kind: 'session', initial: unset<unknown> },
  snapshotCompareMode: { kind: 'session', initial: unset<unknown> },
  activeBinId: { kind: 'session', initial: (): string | null => ROOT_BIN_ID },
  ramPreviewRange: { kind: 'session', initial: none<{ start: number; end: number }> },
  ramPreviewBuilding: { kind: 'session', initial: no },
  renderPreviewSegments: {
    kind: 'session',
    initial: emptyList<{ start: number; end: number; status: string }>,
  },
  trackingPoints: { kind: 'session', initial: emptyList<unknown> },
  trackingResults: { kind: 'session', initial: emptyList<unknown> },
  isTracking: { kind: 'session', initial: no },
  trackingProgress: { kind: 'session', initial: zero },
  trackPhase: { kind: 'session', initial: (): 'idle' | 'pickObject' | 'pickPoint' | 'tracking' => 'idle' },
  trackTargetClipId: { kind: 'session', initial: none<string> },
  /** A mask of that clip, when it is what follows. */
  trackTargetMaskId: { kind: 'session', initial: unset<string> },
  planarTrackingActive: { kind: 'session', initial: unset<boolean> },
  colorCompareMode: { kind: 'session', initial: none<string> },
  comparisonMode: { kind: 'session', initial: none<string> },
  comparisonSplit: { kind: 'session', initial: () => 0.5 },
  comparisonReferenceFrame: { kind: 'session', initial: none<unknown> },
  reviewMode: { kind: 'session', initial: no },
  /** The user's own effect lists; they belong to no project. */
  effectFavorites: { kind: 'session', initial: emptyList<string> },
  effectRecent: { kind: 'session', initial: emptyList<string> },
  effectPresets: { kind: 'session', initial: emptyList<EffectPreset> },
  growingFiles: { kind: 'session', initial: emptyRecord<{ isGrowing: boolean; lastKnownSize?: number }> },
  backgroundExportStatus: {
    kind: 'session',
    initial: none<{
      active: boolean
      progress?: number
      phase?: string
      outputPath?: string
      error?: string
    }>,
  },
  streaming: { kind: 'session', initial: noStream },
  externalDisplay: {
    kind: 'session',
    initial: (): { enabled: boolean; displayId: string | number | null } => ({
      enabled: false,
      displayId: null,
    }),
  },
  sourceMediaId: { kind: 'session', initial: unset<string | null> },
  graphicMigrationWarnings: { kind: 'session', initial: unset<string[]> },
  multicamRecording: {
    kind: 'session',
    initial: unset<{ active: boolean; compositionId: string | null; outputTrackId: string | null }>,
  },
  clipLocks: { kind: 'session', initial: unset<Record<string, unknown>> },
  conflictInfo: { kind: 'session', initial: unset<unknown> },
  collaborators: { kind: 'session', initial: unset<unknown[]> },
  collaborationConnected: { kind: 'session', initial: unset<boolean> },
} satisfies Record<string, FieldRule>
