import type { CanvasSettings } from './canvas'
import { type Composition, MAIN_COMPOSITION_ID } from './composition'
import type { MediaBin } from './media'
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

export const defaultCanvasSettings = (): CanvasSettings => ({
  aspectRatio: '16:9',
  width: 1920,
  height: 1080,
  backgroundColor: '#000000',
  backgroundImage: null,
  backgroundBlur: 0,
})

export const noTracking = () => ({
  trackingPoints: [],
  trackingResults: [],
  isTracking: false,
  trackingProgress: 0,
  trackPhase: 'idle' as const,
  trackTargetClipId: null,
})

export const noStream = () => ({
  active: false,
  config: null as unknown,
  stats: { bitrate: 0, droppedFrames: 0, uptime: 0, health: 'idle' },
  error: null as string | null,
})
