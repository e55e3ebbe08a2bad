import { type Composition, MAIN_COMPOSITION_ID } from './composition'
import type { MediaBin } from './media'
import type { EditorState, SessionState } from './state'
import type { TimelineTrack } from './track'

export const ROOT_BIN_ID = 'bin-root'

export const rootBin = (): MediaBin => ({
  id: ROOT_BIN_ID,
  name: 'Project',
  color: null,
  parentId: null,
  mediaIds: [],
})

export const defaultTracks = (): TimelineTrack[] => [
  { id: 't1', name: 'Main Track', type: 'video', clips: [], muted: false, locked: false, hidden: false },
  {
    id: 't2',
    name: 'Audio 1',
    type: 'audio',
    isMainAudioTrack: true,
    clips: [],
    muted: false,
    locked: false,
    hidden: false,
  },
]

export const mainComposition = (tracks: TimelineTrack[]): Composition => ({
  id: MAIN_COMPOSITION_ID,
  name: 'Main Composition',
  tracks,
  duration: 0,
  resolution: { width: 1920, height: 1080 },
  frameRate: 30,
  backgroundColor: '#000000',
})

export const defaultCanvasSettings = () => ({
  aspectRatio: '16:9',
  width: 1920,
  height: 1080,
  backgroundColor: '#000000',
  backgroundImage: null,
  backgroundBlur: 0,
})

const DEFAULT_ZOOM = 50

export const noTracking = () =>
  ({
    trackingPoints: [],
    trackingResults: [],
    isTracking: false,
    trackingProgress: 0,
    trackPhase: 'idle',
    trackTargetClipId: null,
  }) satisfies Partial<EditorState>

/** The lists that outlive a session in the page's own storage. */
export type StoredEffectLists = Pick<SessionState, 'effectFavorites' | 'effectRecent' | 'effectPresets'>

const noEffectLists: StoredEffectLists = { effectFavorites: [], effectRecent: [], effectPresets: [] }

/** An empty project as the editor starts it. */
export function createEditorState(stored: StoredEffectLists = noEffectLists): EditorState {
  const tracks = defaultTracks()
  return {
    projectName: 'Untitled',
    fps: 30,
    media: [],
    tracks,
    compositions: [mainComposition(tracks)],
    activeCompositionId: MAIN_COMPOSITION_ID,
    openCompositionIds: [MAIN_COMPOSITION_ID],
    compositionStack: [],
    pancakeTimeline: { enabled: false, secondaryCompositionId: null, splitRatio: 0.5 },
    projectDuration: 0,
    masterTextStyles: [],
    markers: [],

    selectedClipId: null,
    selectedClipIds: [],
    soloEditClipId: null,
    soloClipId: null,
    toolMode: 'select',
    textEditingClipId: null,
    cropEditingClipId: null,
    trimMonitor: null,
    snapping: true,
    rippleMode: false,
    responsiveDesignMode: false,
    linkedPairs: [],
    clipboard: null,
    autoKeyframe: false,
    selectedKeyframe: null,
    lastEditedTrackByType: { video: null, audio: null, text: null, sticker: null },
    editMode: 'overwrite',
    trackTargets: { video: null, audio: null, v1: null, v2: null, a1: null, a2: null },
    linkedSelectionEnabled: true,
    selectDuplicatesEnabled: false,
    trimMode: { active: false, clipId: null, edge: null, trackId: null },
    effectsPreview: { clipId: null, effectId: null, params: null, active: false },

    trackControls: {
      t1: { muted: false, solo: false, locked: false, syncLock: false, height: 80 },
      t2: { muted: false, solo: false, locked: false, syncLock: false, height: 56 },
    },
    audioScrubEnabled: true,
    outputChannelLayout: 'stereo',
    audioOutputRouting: {},
    submixBuses: [],
    masterBusEffects: { inserts: [null, null, null, null, null] },
    loudnessTarget: { presetId: 'youtube', targetLUFS: -14, truePeakLimit: -1 },

    canvasWidth: 1920,
    canvasHeight: 1080,
    canvasSettings: defaultCanvasSettings(),
    backgroundLayers: [],
    zoom: DEFAULT_ZOOM,
    scrollPosition: 0,
    playheadPosition: 0,
    showSafeMargins: false,
    safeAreas: { actionSafe: false, titleSafe: false, ruleOfThirds: false, centerCross: false },
    showTimecodeOverlay: false,
    timecodeOverlayPosition: 'top-left',
    toolbarConfig: { hiddenGroups: [] },
    shyMode: false,
    showGraphEditor: false,
    showSpeedRampEditor: false,
    showFindReplace: false,
    gridVisible: false,
    gridSnap: false,
    gridSpacing: 50,
    timelineDisplayMode: 'timecode',
    multiViewActive: false,
    highlightedMediaId: null,
    transparencyGrid: false,
    referenceMonitorVisible: false,
    timecodeFormat: 'nonDropFrame',
    workspaces: {},
    activeWorkspace: null,
    chromaPickerActive: false,
    maskEditingActive: false,
    bezierMaskEditingActive: false,

    workAreaIn: 0,
    workAreaOut: null,
    workAreaEnabled: false,
    timelineInPoint: null,
    timelineOutPoint: null,
    ramPreviewRange: null,
    ramPreviewBuilding: false,
    renderPreviewSegments: [],

    ...stored,

    ...noTracking(),

    hdrPreviewMode: 'auto',
    hdrToneMapOperator: 'aces',
    hdrExposure: 1,
    gpuCompositor: false,
    linearLightWorkflow: false,
    rendererType: 'classic',
    frameBlendingEnabled: false,
    colorCompareMode: null,
    timelineColorPipeline: 'sdr',
    colorPipeline: { workingSpace: 'rec709', outputSpace: 'rec709', viewTransform: 'none' },
    proxyMode: 'full',
    proxyPreferences: { enabled: true, thresholdWidth: 1920, thresholdHeight: 1080, profile: '720p' },

    primaryCaptionLanguage: 'de',
    activeCaptionLanguage: 'de',
    comparisonMode: null,
    comparisonSplit: 0.5,
    comparisonReferenceFrame: null,
    reviewMode: false,
    reviewComments: [],
    frameioAssetId: null,
    transcripts: {},

    mediaBins: [rootBin()],
    activeBinId: ROOT_BIN_ID,
    smartBins: [],

    growingFiles: {},
    backgroundExportStatus: null,
    streaming: {
      active: false,
      config: null,
      stats: { bitrate: 0, droppedFrames: 0, uptime: 0, health: 'idle' },
      error: null,
    },
    externalDisplay: { enabled: false, displayId: null },
  }
}
