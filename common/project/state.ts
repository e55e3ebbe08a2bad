import type { TimelineClip } from './clip'
import type { MediaItem } from './media'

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

export interface SeekRequest {
  time: number
  /** Grows with every request, so that a second one to the same time is seen. */
  nonce: number
}

export interface ReviewComment {
  id: string
  time?: number
  text?: string
  [key: string]: unknown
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

/** What a later version of the program saved and this one does not know: it goes back into the file as it was. */
export interface LaterFields {
  version: string
  file: Readonly<Record<string, unknown>>
  extensions: Readonly<Record<string, unknown>>
}
