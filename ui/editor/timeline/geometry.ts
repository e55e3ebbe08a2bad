import type { TimelineClip, TimelineTrack } from '@/common/project'
import { timelineEnd } from '@/common/timeline'

/** Track headers stay at the left while the rows scroll sideways. */
export const HEADER_WIDTH = 200
export const RULER_HEIGHT = 28
export const ROW_HEIGHT = 56
/** Of the strip with all keyframes, which covers the end of the visible part once there are any. */
export const SUMMARY_HEIGHT = 28

/** How far beyond the visible part clips are drawn. */
const OVERSCAN = 600
/** Scrolling re-renders the rows once per step, not per pixel. */
const WINDOW_STEP = 256
const UNKNOWN_WIDTH = 1500

export interface ViewWindow {
  left: number
  right: number
}

/** For rows that are scrolled out of sight: nothing lies in it. */
export const NOWHERE: ViewWindow = { left: -1, right: -1 }

/** The stretch of the lanes, in pixels, whose clips are drawn. */
export function viewWindow(scrollLeft: number, width: number): ViewWindow {
  const right = scrollLeft + (width || UNKNOWN_WIDTH)
  return {
    left: Math.max(0, Math.floor(scrollLeft / WINDOW_STEP) * WINDOW_STEP - OVERSCAN),
    right: Math.ceil(right / WINDOW_STEP) * WINDOW_STEP + OVERSCAN,
  }
}

/** The rows that are drawn with their clips, in pixels of the scrolled content. */
export const rowWindow = (scrollTop: number, height: number) => ({
  top: (Math.floor(scrollTop / ROW_HEIGHT) - 2) * ROW_HEIGHT,
  bottom: (Math.ceil((scrollTop + height) / ROW_HEIGHT) + 1) * ROW_HEIGHT,
})

/** Seconds: an empty timeline offers an hour and a minute, a long one a minute past its end. */
export const timeAxis = (tracks: TimelineTrack[]) => Math.max(3600, timelineEnd(tracks)) + 60

/** Where a clip lies on its lane, as a share of that: thousands of clips are zoomed without a change of their own. */
export const placeOnAxis = ({ start, duration }: Pick<TimelineClip, 'start' | 'duration'>, axis: number) => ({
  left: `${(100 * start) / axis}%`,
  width: `${(100 * duration) / axis}%`,
})
