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

const kindOf = <Kind extends FieldKind>(kind: Kind) => ({
  unsaved: <T>(initial: () => T) => ({ kind, initial }),
  file: <T>(initial: () => T) => ({ kind, saved: 'file' as const, initial }),
  extension: <T>(initial: () => T) => ({ kind, saved: 'extension' as const, initial }),
  /** The same for what a film needs, too. */
  film: <T>(initial: () => T) => ({ kind, saved: 'extension' as const, film: true as const, initial }),
})
const [content, selection, view] = [kindOf('content'), kindOf('selection'), kindOf('view')]
const session = kindOf('session').unsaved

const AUTO_PROXY_DEFAULTS = {
  enabled: true,
  thresholdWidth: 1920,
  thresholdHeight: 1080,
  profile: '720p',
}

/** Every field of the open project. Saving, loading, "unsaved", undo and export read nothing else. */
export const STATE_FIELDS = {
  projectName: content.file(() => 'Untitled'),
  fps: content.file(() => 30),
  media: content.file(emptyList<MediaItem>),
  /** Working copy of the active composition's tracks; index 0 lies on top. */
  tracks: content.file(defaultTracks),
  compositions: content.film((): Composition[] => [mainComposition(defaultTracks())]),
  /** Seconds; actions only raise it. */
  projectDuration: content.file(zero),
  markers: { ...content.file(emptyList<Marker>), film: true },
  linkedPairs: content.file(emptyList<LinkedPair>),
  trackControls: {
    ...content.file(
      (): TrackControls => ({
        t1: { muted: false, solo: false, locked: false, syncLock: false, height: 80 },
        t2: { muted: false, solo: false, locked: false, syncLock: false, height: 56 },
      }),
    ),
    film: true,
  },
  canvasSettings: content.file(defaultCanvasSettings),
  /** The canvas sizes follow `canvasSettings`. */
  canvasWidth: content.unsaved(() => 1920),
  canvasHeight: content.unsaved(() => 1080),
  timelineInPoint: content.file(none<number>),
  timelineOutPoint: content.file(none<number>),
  captionExportMode: content.file(optional<string | null>(() => null)),
  backgroundExportQueue: content.file(optional<ExportQueueEntry[]>(() => [])),
  loudnessTarget: content.file((): LoudnessTarget => ({ ...DEFAULT_LOUDNESS_TARGET })),

  backgroundLayers: content.film(emptyList<BackgroundLayer>),
  mediaBins: content.extension((): MediaBin[] => [rootBin()]),
  smartBins: content.extension(emptyList<SmartBin>),
  masterVolume: content.film(optional<number>(() => 100)),
  projectNotes: content.extension(optional<string>(() => '')),
  sourceMarks: content.extension(optional<Record<string, SourceMarks>>(() => ({}))),
  graphicDocument: content.film(optional<object | null>(() => null)),
  essentialGraphics: content.extension(optional<EssentialGraphic[]>(() => [])),
  masterTextStyles: content.extension(emptyList<unknown>),
  reviewComments: content.extension(emptyList<ReviewComment>),
  transcripts: content.extension(emptyRecord<unknown>),
  workAreaIn: content.extension(zero),
  workAreaOut: content.extension(none<number>),
  workAreaEnabled: content.extension(no),
  submixBuses: content.film(emptyList<unknown>),
  masterBusEffects: content.film((): { inserts: (object | null)[] } => ({
    inserts: [null, null, null, null, null],
  })),
  outputChannelLayout: content.extension(() => 'stereo'),
  audioOutputRouting: content.extension(emptyRecord<unknown>),
  /** Imported look-up tables by the ids that clips' colour settings name. */
  lutTables: content.film(emptyRecord<KeptLut>),
  linearLightWorkflow: content.film(no),
  frameBlendingEnabled: content.film(no),
  timelineColorPipeline: content.extension(() => 'sdr'),
  colorPipeline: content.extension(() => ({
    workingSpace: 'rec709',
    outputSpace: 'rec709',
    viewTransform: 'none',
  })),
  hdrSettings: content.extension(unset<unknown>),
  environmentMap: content.film(unset<unknown>),
  /** Lines that the user has laid over the picture, in canvas pixels. */
  guides: content.extension(
    unset<{ id: string; orientation: 'horizontal' | 'vertical'; position: number; locked?: boolean }[]>,
  ),
  primaryCaptionLanguage: content.extension(() => 'de'),
  multicamCrossfadeFrames: content.extension(() => 5),
  /** Source patching: lane ("video", "a1" …) → track id. */
  trackTargets: content.extension(
    (): Record<string, string | null> => ({
      video: null,
      audio: null,
      v1: null,
      v2: null,
      a1: null,
      a2: null,
    }),
  ),

  activeCompositionId: selection.unsaved((): string => MAIN_COMPOSITION_ID),
  /** Work goes on in it when the project is opened again; runs, which open the film itself, leave it. */
  lastCompositionId: selection.extension((): string => MAIN_COMPOSITION_ID),
  openCompositionIds: selection.unsaved((): string[] => [MAIN_COMPOSITION_ID]),
  compositionStack: selection.unsaved(emptyList<string>),
  selectedClipId: selection.file(none<string>),
  selectedClipIds: selection.unsaved(emptyList<string>),
  selectedKeyframe: selection.unsaved(none<SelectedKeyframe>),
  /** A time in the empty stretch of a track that is meant. */
  selectedGap: selection.unsaved(none<{ trackId: string; time: number }>),
  soloEditClipId: selection.unsaved(none<string>),
  soloClipId: selection.unsaved(none<string>),
  /** The clip selected in the second timeline. */
  pancakeSecondarySelectedClipId: selection.unsaved(unset<string | null>),
  lastEditedTrackByType: selection.unsaved(
    (): {
      video: string | null
      audio: string | null
      text: string | null
      sticker: string | null
    } => ({ video: null, audio: null, text: null, sticker: null }),
  ),

  snapping: view.file(yes),
  rippleMode: view.file(no),
  /** Pixels per second. */
  zoom: view.file(() => 50),
  scrollPosition: view.file(zero),
  playheadPosition: view.file(zero),
  timelineDisplayMode: view.file((): TimelineDisplayMode => 'timecode'),
  loopPlayback: view.file(optional<boolean>(no)),
  autoKeyframe: view.extension(no),
  editMode: view.extension((): 'overwrite' | 'insert' => 'overwrite'),
  linkedSelectionEnabled: view.extension(yes),
  selectDuplicatesEnabled: view.extension(no),
  responsiveDesignMode: view.extension(no),
  audioScrubEnabled: view.extension(yes),
  toolbarConfig: view.extension((): { hiddenGroups: string[] } => ({ hiddenGroups: [] })),
  shyMode: view.extension(no),
  showSafeMargins: view.extension(no),
  safeAreas: view.extension(
    (): Record<SafeArea, boolean> => ({
      actionSafe: false,
      titleSafe: false,
      ruleOfThirds: false,
      centerCross: false,
    }),
  ),
  showTimecodeOverlay: view.extension(no),
  timecodeOverlayPosition: view.extension(() => 'top-left'),
  gridVisible: view.extension(no),
  gridSnap: view.extension(no),
  gridSpacing: view.extension(() => 50),
  rulersVisible: view.extension(unset<boolean>),
  transparencyGrid: view.extension(no),
  captionPreviewVisible: view.extension(yes),
  captionSafeZoneVisible: view.extension(unset<boolean>),
  activeCaptionLanguage: view.extension(() => 'de'),
  workspaces: view.extension(emptyRecord<unknown>),
  activeWorkspace: view.extension(none<string>),
  pancakeTimeline: view.unsaved(
    (): { enabled: boolean; secondaryCompositionId: string | null; splitRatio: number } => ({
      enabled: false,
      secondaryCompositionId: null,
      splitRatio: 0.5,
    }),
  ),
  gpuCompositor: view.film(no),
  rendererType: view.extension(() => 'classic'),
  hdrPreviewMode: view.extension(() => 'auto'),
  hdrToneMapOperator: view.extension(() => 'aces'),
  hdrExposure: view.extension(() => 1),
  /** "full" plays originals, anything else proxies. */
  proxyMode: view.extension((): 'full' | 'proxy' => 'full'),
  proxyPreferences: view.extension(() => AUTO_PROXY_DEFAULTS),
  ingestSettings: view.extension(
    unset<{
      proxyEnabled?: boolean
      proxyResolution?: string
      proxyCodec?: string
      copyToProject?: boolean
    }>,
  ),
  frameioAssetId: view.extension(none<string>),
  /** Saved under the names that it holds. */
  later: view.unsaved(unset<LaterFields>),

  toolMode: session((): ToolMode => 'select'),
  textEditingClipId: session(none<string>),
  cropEditingClipId: session(none<string>),
  trimMonitor: session(none<TrimMonitor>),
  trimMode: session(
    (): {
      active: boolean
      clipId: string | null
      edge: TrimEdge | null
      trackId: string | null
    } => ({ active: false, clipId: null, edge: null, trackId: null }),
  ),
  effectsPreview: session(
    (): {
      clipId: string | null
      effectId: string | null
      params: Record<string, unknown> | null
      active: boolean
    } => ({ clipId: null, effectId: null, params: null, active: false }),
  ),
  chromaPickerActive: session(no),
  maskEditingActive: session(no),
  bezierMaskEditingActive: session(no),
  textPathEditingActive: session(unset<boolean>),
  motionSketchActive: session(unset<boolean>),
  hslQualifierPicking: session(unset<boolean>),
  hslShowKey: session(unset<boolean>),
  clipboard: session(none<TimelineClip[]>),
  /** The tracks and links of the copied clips, as they were then: what is cut is gone when it is pasted. */
  clipboardOrigin: session(
    unset<{
      trackIds: Record<string, string>
      linkedPairs: LinkedPair[]
      mainTrackId?: string
      compositionId: string
      /** Of the picture in which they had their places. */
      canvasWidth: number
      canvasHeight: number
      /** Those that lie over copied pictures of the film. */
      markers: Marker[]
    }>,
  ),
  colorClipboard: session(unset<unknown>),
  audioOutputDeviceId: session(unset<string | null>),
  seekRequest: session(unset<SeekRequest>),
  showGraphEditor: session(no),
  showSpeedRampEditor: session(no),
  showFindReplace: session(no),
  multiViewActive: session(no),
  highlightedMediaId: session(none<string>),
  referenceMonitorVisible: session(no),
  previewZoom: session(unset<'fit' | number>),
  previewPan: session(unset<Point>),
  regionOfInterest: session(unset<unknown>),
  snapshotCompareMode: session(unset<unknown>),
  activeBinId: session((): string | null => ROOT_BIN_ID),
  ramPreviewRange: session(none<{ start: number; end: number }>),
  ramPreviewBuilding: session(no),
  renderPreviewSegments: session(emptyList<{ start: number; end: number; status: string }>),
  trackingPoints: session(emptyList<unknown>),
  trackingResults: session(emptyList<unknown>),
  isTracking: session(no),
  trackingProgress: session(zero),
  trackPhase: session((): 'idle' | 'pickObject' | 'pickPoint' | 'tracking' => 'idle'),
  trackTargetClipId: session(none<string>),
  /** A mask of that clip, when it is what follows. */
  trackTargetMaskId: session(unset<string>),
  planarTrackingActive: session(unset<boolean>),
  colorCompareMode: session(none<string>),
  comparisonMode: session(none<string>),
  comparisonSplit: session(() => 0.5),
  comparisonReferenceFrame: session(none<unknown>),
  reviewMode: session(no),
  /** The user's own effect lists; they belong to no project. */
  effectFavorites: session(emptyList<string>),
  effectRecent: session(emptyList<string>),
  effectPresets: session(emptyList<EffectPreset>),
  growingFiles: session(emptyRecord<{ isGrowing: boolean; lastKnownSize?: number }>),
  backgroundExportStatus: session(
    none<{
      active: boolean
      progress?: number
      phase?: string
      outputPath?: string
      error?: string
    }>,
  ),
  streaming: session(noStream),
  externalDisplay: session((): { enabled: boolean; displayId: string | number | null } => ({
    enabled: false,
    displayId: null,
  })),
  sourceMediaId: session(unset<string | null>),
  graphicMigrationWarnings: session(unset<string[]>),
  multicamRecording: session(
    unset<{ active: boolean; compositionId: string | null; outputTrackId: string | null }>,
  ),
  clipLocks: session(unset<Record<string, unknown>>),
  conflictInfo: session(unset<unknown>),
  collaborators: session(unset<unknown[]>),
  collaborationConnected: session(unset<boolean>),
} satisfies Record<string, FieldRule>
