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

export const noTracking = () =>
  ({
    trackingPoints: [],
    trackingResults: [],
    isTracking: false,
    trackingProgress: 0,
    trackPhase: 'idle',
    trackTargetClipId: null,
  }) satisfies Partial<EditorState>

export const noStream = (): EditorState['streaming'] => ({
  active: false,
  config: null,
  stats: { bitrate: 0, droppedFrames: 0, uptime: 0, health: 'idle' },
  error: null,
})

/** The lists that outlive a session in the page's own storage. */
export type StoredEffectLists = Pick<SessionState, 'effectFavorites' | 'effectRecent' | 'effectPresets'>
