import { padded } from '@/common/basics'
import type { Cue } from '@/common/captions'
import type { TimelineTrack } from '@/common/project'

/** How a caption appears; absent means popup. */
type CueStyle = 'popup' | 'rollup' | 'painton'

export interface CaptionCue {
  id: string
  /** Seconds. */
  startTime: number
  endTime: number
  text: string
  style?: CueStyle
  /** 1 to 15, counted from the top; the lowest one when absent. */
  row?: number
}

/** The part of the timeline that a film shows, in seconds. */
export interface FilmRange {
  startSec: number
  endSec: number
}

const WHOLE: FilmRange = { startSec: 0, endSec: Number.POSITIVE_INFINITY }

/** The texts of a timeline by time, counted from the film's start. */
export const captionCues = (tracks: readonly TimelineTrack[], { startSec, endSec } = WHOLE): Cue[] =>
  tracks
    .flatMap(({ clips }) => clips)
    .filter(({ type, disabled }) => type === 'text' && !disabled)
    .toSorted((a, b) => a.start - b.start)
    .map(({ start, duration, captionData, props, text, title }) => ({
      start: Math.max(start, startSec) - startSec,
      end: Math.min(start + duration, endSec) - startSec,
      text: props?.text || text || captionData?.text || title || '',
    }))
    .filter(({ start, end, text }) => text && end > start)

/** HH:MM:SS:FF without dropped frames. */
export function sccTimecode(time: number, fps: number): string {
  const seconds = Math.floor(time)
  return [
    Math.floor(seconds / 3600),
    Math.floor(seconds / 60) % 60,
    seconds % 60,
    Math.floor((time % 1) * fps),
  ]
    .map((part) => padded(part))
    .join(':')
}
