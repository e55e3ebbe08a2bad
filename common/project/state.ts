import type { KeptLut } from '@/common/colour'
import type { LoudnessTarget } from './audio'
import type { BackgroundLayer, CanvasSettings } from './canvas'
import type { LinkedPair, TimelineClip } from './clip'
import type { Composition } from './composition'
import type { EffectPreset } from './effects'
import type { Point } from './keyframe'
import type { Marker } from './marker'
import type { MediaBin, MediaItem, SmartBin, SourceMarks } from './media'
import type { TimelineTrack, TrackControls } from './track'

export type ToolMode =
  | 'select'
  | 'trackSelectForward'
  | 'trackSelectBackward'
  | 'rippleTrim'
  | 'rolling'
  | 'rateStretch'
  | 'razor'
  | 'slip'
  | 'slide'
  | 'pen'
  | 'text'
  | 'track'
  | 'puppet'
  | 'paint'
  | 'liquify'
  | 'fill'
  | 'writeOn'
  | 'roto'

export type TrimEdge = 'start' | 'end'
export type SafeArea = 'actionSafe' | 'titleSafe' | 'ruleOfThirds' | 'centerCross'
export type TimelineDisplayMode = 'timecode' | 'samples' | 'frames'

export interface SelectedKeyframe {
  clipId: string
  time: number
  property?: string
  keyframeId?: string
}

export interface TrimMonitor {
  mode: 'slip' | 'rolling'
  clipA?: TimelineClip | null
  mediaA?: MediaItem | null
  clipB?: TimelineClip | null
  mediaB?: MediaItem | null
  timeA?: number
  timeB?: number
}

interface SeekRequest {
  time: number
  /** Grows with every request, so that a second one to the same time is seen. */
  nonce: number
}

interface ReviewComment {
  id: string
  time?: number
  text?: string
  [key: string]: unknown
}

/** What the project holds; saved with it. */
interface ProjectContentState {
  projectName: string
  fps: number
  media: MediaItem[]
  /** Working copy of the active composition's tracks; index 0 lies on top. */
  tracks: TimelineTrack[]
  compositions: Composition[]
  activeCompositionId: string
  openCompositionIds: string[]
  compositionStack: string[]
  /** Seconds; actions only raise it. */
  projectDuration: number
  masterTextStyles: unknown[]
  markers: Marker[]
  linkedPairs: LinkedPair[]
  trackControls: TrackControls
  loudnessTarget: LoudnessTarget
  canvasSettings: CanvasSettings
  backgroundLayers: BackgroundLayer[]
  reviewComments: ReviewComment[]
  transcripts: Record<string, unknown>
  mediaBins: MediaBin[]
  smartBins: SmartBin[]
  masterVolume?: number
  projectNotes?: string
  sourceMarks?: Record<string, SourceMarks>
  graphicDocument?: object | null
  essentialGraphics?: EssentialGraphic[]
  captionExportMode?: string | null
  backgroundExportQueue?: ExportQueueEntry[]
}

export interface EssentialGraphic {
  id: string
  clipId: string
  propertyPath: string
  label: string
  type: string
  min?: number
  max?: number
  step?: number
}

export interface ExportQueueEntry {
  id: string
  preset_id?: string
  label?: string
  format?: string
  resolution?: string
  fps?: number
  /** 1 to 100. */
  quality?: number
  video_codec?: string
  source?: string
}

interface SelectionState {
  selectedClipId: string | null
  selectedClipIds: string[]
  soloEditClipId: string | null
  soloClipId: string | null
  selectedKeyframe: SelectedKeyframe | null
  /** A time in the empty stretch of a track that is meant. */
  selectedGap: { trackId: string; time: number } | null
  clipboard: TimelineClip[] | null
  /** The tracks and links of the copied clips, as they were then: what is cut is gone when it is pasted. */
  clipboardOrigin?: { trackIds: Record<string, string>; linkedPairs: LinkedPair[]; mainTrackId?: string }
  lastEditedTrackByType: {
    video: string | null
    audio: string | null
    text: string | null
    sticker: string | null
  }
  linkedSelectionEnabled: boolean
  selectDuplicatesEnabled: boolean
}

interface EditingState {
  toolMode: ToolMode
  textEditingClipId: string | null
  cropEditingClipId: string | null
  trimMonitor: TrimMonitor | null
  snapping: boolean
  rippleMode: boolean
  responsiveDesignMode: boolean
  autoKeyframe: boolean
  editMode: 'overwrite' | 'insert'
  /** Source patching: lane ("video", "a1" …) → track id. */
  trackTargets: Record<string, string | null>
  trimMode: { active: boolean; clipId: string | null; edge: TrimEdge | null; trackId: string | null }
  effectsPreview: {
    clipId: string | null
    effectId: string | null
    params: Record<string, unknown> | null
    active: boolean
  }
  chromaPickerActive: boolean
  maskEditingActive: boolean
  bezierMaskEditingActive: boolean
  textPathEditingActive?: boolean
  motionSketchActive?: boolean
  hslQualifierPicking?: boolean
  hslShowKey?: boolean
  colorClipboard?: unknown
}

interface SoundState {
  audioScrubEnabled: boolean
  outputChannelLayout: string
  audioOutputRouting: Record<string, unknown>
  submixBuses: unknown[]
  masterBusEffects: { inserts: (object | null)[] }
  audioOutputDeviceId?: string | null
}

interface ViewState {
  /** Follow the size in `canvasSettings`. */
  canvasWidth: number
  canvasHeight: number
  /** Pixels per second. */
  zoom: number
  scrollPosition: number
  playheadPosition: number
  seekRequest?: SeekRequest
  loopPlayback?: boolean
  showSafeMargins: boolean
  safeAreas: Record<SafeArea, boolean>
  showTimecodeOverlay: boolean
  timecodeOverlayPosition: string
  toolbarConfig: { hiddenGroups: string[] }
  shyMode: boolean
  showGraphEditor: boolean
  showSpeedRampEditor: boolean
  showFindReplace: boolean
  gridVisible: boolean
  gridSnap: boolean
  gridSpacing: number
  /** Lines that the user has laid over the picture, in canvas pixels. */
  guides?: { id: string; orientation: 'horizontal' | 'vertical'; position: number; locked?: boolean }[]
  rulersVisible?: boolean
  timelineDisplayMode: TimelineDisplayMode
  multiViewActive: boolean
  highlightedMediaId: string | null
  transparencyGrid: boolean
  referenceMonitorVisible: boolean
  workspaces: Record<string, unknown>
  activeWorkspace: string | null
  pancakeTimeline: { enabled: boolean; secondaryCompositionId: string | null; splitRatio: number }
  /** The clip selected in the second timeline. */
  pancakeSecondarySelectedClipId?: string | null
  previewZoom?: 'fit' | number
  previewPan?: Point
  regionOfInterest?: unknown
  snapshotCompareMode?: unknown
  captionPreviewVisible?: boolean
  captionSafeZoneVisible?: boolean
  activeBinId: string | null
}

interface RangeState {
  workAreaIn: number
  workAreaOut: number | null
  workAreaEnabled: boolean
  timelineInPoint: number | null
  timelineOutPoint: number | null
  ramPreviewRange: { start: number; end: number } | null
  ramPreviewBuilding: boolean
  renderPreviewSegments: { start: number; end: number; status: string }[]
}

interface TrackingState {
  trackingPoints: unknown[]
  trackingResults: unknown[]
  isTracking: boolean
  trackingProgress: number
  trackPhase: 'idle' | 'pickObject' | 'pickPoint' | 'tracking'
  trackTargetClipId: string | null
  /** A mask of that clip, when it is what follows. */
  trackTargetMaskId?: string
  planarTrackingActive?: boolean
}

interface ColourState {
  hdrPreviewMode: string
  hdrToneMapOperator: string
  hdrExposure: number
  hdrSettings?: unknown
  gpuCompositor: boolean
  /** Imported look-up tables by the ids that clips' colour settings name. */
  lutTables: Record<string, KeptLut>
  linearLightWorkflow: boolean
  rendererType: string
  frameBlendingEnabled: boolean
  colorCompareMode: string | null
  timelineColorPipeline: string
  colorPipeline: { workingSpace: string; outputSpace: string; viewTransform: string }
  environmentMap?: unknown
  /** "full" plays originals, anything else proxies. */
  proxyMode: 'full' | 'proxy'
  proxyPreferences: { enabled: boolean; thresholdWidth: number; thresholdHeight: number; profile: string }
  ingestSettings?: {
    proxyEnabled?: boolean
    proxyResolution?: string
    proxyCodec?: string
    copyToProject?: boolean
  }
}

/** What a later version of the program saved and this one does not know: it goes back into the file as it was. */
export interface LaterFields {
  version: string
  file: Readonly<Record<string, unknown>>
  extensions: Readonly<Record<string, unknown>>
}

interface CaptionAndReviewState {
  primaryCaptionLanguage: string
  activeCaptionLanguage: string
  comparisonMode: string | null
  comparisonSplit: number
  comparisonReferenceFrame: unknown
  reviewMode: boolean
  frameioAssetId: string | null
  later?: LaterFields
}

export interface SessionState {
  effectFavorites: string[]
  effectRecent: string[]
  effectPresets: EffectPreset[]
  growingFiles: Record<string, { isGrowing: boolean; lastKnownSize?: number }>
  backgroundExportStatus: {
    active: boolean
    progress?: number
    phase?: string
    outputPath?: string
    error?: string
  } | null
  streaming: {
    active: boolean
    config: unknown
    stats: { bitrate: number; droppedFrames: number; uptime: number; health: string }
    error: string | null
  }
  externalDisplay: { enabled: boolean; displayId: string | number | null }
  sourceMediaId?: string | null
  graphicMigrationWarnings?: string[]
  multicamRecording?: { active: boolean; compositionId: string | null; outputTrackId: string | null }
  multicamCrossfadeFrames?: number
  clipLocks?: Record<string, unknown>
  conflictInfo?: unknown
  collaborators?: unknown[]
  collaborationConnected?: boolean
}

/** The open project in the editor. Every change makes a new record that shares what did not change. */
export interface EditorState
  extends ProjectContentState,
    SelectionState,
    EditingState,
    SoundState,
    ViewState,
    RangeState,
    TrackingState,
    ColourState,
    CaptionAndReviewState,
    SessionState {}
