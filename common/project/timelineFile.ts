import { padded } from '@/common/basics'
import type { LoudnessTarget } from './audio'
import type { CanvasSettings } from './canvas'
import type { LinkedPair } from './clip'
import type { Marker } from './marker'
import type { MediaItem } from './media'
import type { ExportQueueEntry, TimelineDisplayMode } from './state'
import type { TimelineTrack, TrackControls } from './track'

/** The saved timeline. A new project's file holds only the first keys, so readers bring defaults. */
export interface TimelineFile {
  version: string
  saved_at: string
  projectName?: string
  /** Seconds. */
  duration: number
  projectDuration?: number
  tracks: TimelineTrack[]
  selectedClipId: string | null
  selectedClipIds: string[]
  snapping: boolean
  rippleMode: boolean
  linkedPairs: LinkedPair[]
  trackControls: TrackControls
  zoom: number
  scrollPosition: number
  playheadPosition: number
  markers: Marker[]
  timelineInPoint: number | null
  timelineOutPoint: number | null
  fps: number | null
  captionExportMode: string | null
  backgroundExportQueue: ExportQueueEntry[]
  loudnessTarget: LoudnessTarget | null
  timelineDisplayMode: TimelineDisplayMode
  loopPlayback: boolean
  canvasSettings: SavedCanvas
  media: MediaItem[]
  editorExtensions: Record<string, unknown>
}

/** Older files have no size here: then it follows from the aspect ratio. */
type SavedCanvas = Omit<CanvasSettings, 'width' | 'height'> & Partial<CanvasSettings>

/** What a page hands over to be saved: its editor state, of which the file's keys are taken. */
export type TimelineState = Partial<Omit<TimelineFile, 'saved_at' | 'duration'>>

/** The largest end of any clip, 0 without clips. */
export function computeTracksDuration(tracks: unknown): number {
  if (!Array.isArray(tracks)) return 0
  let end = 0
  for (const track of tracks) {
    for (const clip of track?.clips ?? []) {
      const clipEnd = (clip?.start || 0) + (clip?.duration || 0)
      if (Number.isFinite(clipEnd) && clipEnd > end) end = clipEnd
    }
  }
  return end
}

/** 83 → 1:23, 3723 → 1:02:03. */
export function formatDurationLabel(seconds: number): string {
  const whole = Number.isFinite(seconds) && seconds > 0 ? Math.round(seconds) : 0
  const [hours, minutes] = [Math.floor(whole / 3600), Math.floor(whole / 60) % 60]
  return hours > 0 ? `${hours}:${padded(minutes)}:${padded(whole % 60)}` : `${minutes}:${padded(whole % 60)}`
}
