/*
 * Keeps the pictures taken for the RAM preview in the shared decoded-frame cache, by frame index,
 * and decides which of them still count. A picture counts only while the key stored with it equals
 * the key worked out now for the same moment, so an edit makes it stale without deleting it.
 * beginRange has to come before any lookup: while there is no range, lookups find nothing.
 */
import type { EditorState } from '@/common/project'
import { type Timeline, timelineEnd } from '@/common/timeline'
import { decodedFrameCache } from '@/ui/render/frame-cache'
import { type PictureSettings, pictureKey } from './pictureKey'

/** What the cache's frames are counted from. */
interface FrameRange {
  start: number
  end: number
  fps: number
}

/** Which picture a kept frame shows. Others fill the same cache, and their frames are not in here. */
const shows = new WeakMap<object, string>()
let range: FrameRange | null = null

type RangeState = Pick<EditorState, 'workAreaEnabled' | 'workAreaIn' | 'workAreaOut' | 'tracks'>

export function rangeToBuild(state: RangeState, fps: number): FrameRange {
  const end = timelineEnd(state.tracks)
  return state.workAreaEnabled
    ? { start: state.workAreaIn || 0, end: state.workAreaOut ?? end, fps }
    : { start: 0, end, fps }
}

const SAME_INSTANT = 1e-6
/**
 * The tolerance stops a product that lands a hair above a whole number from adding a frame. 2 s at
 * 30 fps give 60 frames, 2.01 s give 60.3 and so 61, an empty or reversed range 0.
 */
export const frameCount = ({ start, end, fps }: FrameRange) =>
  Math.max(0, Math.ceil((end - start) * fps - SAME_INSTANT))
export const timeOfFrame = ({ start, fps }: FrameRange, index: number) => start + index / fps

export function beginRange(next: FrameRange) {
  // Indices count from start at fps, so another start or rate would give them other moments. A new
  // end alone keeps the pictures.
  if (range?.start !== next.start || range.fps !== next.fps) decodedFrameCache.clear()
  range = next
}

export function forgetFrames() {
  if (!range) return
  range = null
  decodedFrameCache.clear()
}

export function keepFrame(index: number, frame: ImageBitmap, key: string) {
  shows.set(frame, key)
  decodedFrameCache.put(index, frame)
}

const isCurrent = (index: number, key: string) => {
  const frame = decodedFrameCache.has(index) ? decodedFrameCache.get(index) : null
  return frame !== null && shows.get(frame) === key
}

export const hasFrame = (index: number, timeline: Timeline, settings: PictureSettings) =>
  range !== null && isCurrent(index, pictureKey(timeline, timeOfFrame(range, index), settings))

/** The kept picture of a moment, unless something in it has changed since. */
export function frameAt(time: number, timeline: Timeline, settings: PictureSettings): ImageBitmap | null {
  if (!range) return null
  // The thousandth of a frame makes up for rounding: a time that comes back as frame 6.9999999
  // still finds frame 7.
  const index = Math.floor((time - range.start) * range.fps + 1e-3)
  return index >= 0 && hasFrame(index, timeline, settings) ? decodedFrameCache.get(index) : null
}

/** Stretches whose kept pictures are still right, in timeline seconds. */
export function readyStretches(timeline: Timeline, settings: PictureSettings) {
  const current = range
  if (!current) return []
  const stretches: { start: number; end: number; frames: number }[] = []
  for (const run of decodedFrameCache.getCachedRanges()) {
    let last: (typeof stretches)[number] | null = null
    for (let index = run.start; index <= run.end; index++) {
      // A stale frame splits its run: 0 to 5 with 3 stale gives 0 to 2 and 4 to 5.
      if (!hasFrame(index, timeline, settings)) last = null
      else if (last) Object.assign(last, { end: timeOfFrame(current, index), frames: last.frames + 1 })
      else {
        last = { start: timeOfFrame(current, index), end: timeOfFrame(current, index), frames: 1 }
        stretches.push(last)
      }
    }
  }
  return stretches
}
