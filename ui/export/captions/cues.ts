import { type Cue, isCaption } from '@/common/captions'
import type { TimelineTrack } from '@/common/project'
import { textsOf } from '@/common/text'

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

export const hasCaptions = (tracks: readonly TimelineTrack[]) =>
  tracks.some(({ clips, hidden }) => !hidden && clips.some((clip) => !clip.disabled && isCaption(clip)))

/** The film without them. */
export const withoutCaptions = (tracks: readonly TimelineTrack[]): TimelineTrack[] =>
  tracks.map((track) => ({
    ...track,
    clips: track.clips.map((clip) => (isCaption(clip) ? { ...clip, disabled: true } : clip)),
  }))

/** In caption files an empty line ends a text. Other programs break lines with other characters. */
const withoutEmptyLines = (text: string) =>
  text
    .replace(/\r\n?|[\v\f\u2028\u2029]/g, '\n')
    .replace(/\n\s*\n/g, '\n')
    .trim()

/** The captions of a timeline by time, counted from the film's start; all its texts where none is one. */
export function captionCues(tracks: readonly TimelineTrack[], { startSec, endSec } = WHOLE): Cue[] {
  const texts = tracks
    .flatMap(({ clips, hidden }) => (hidden ? [] : clips))
    .filter(({ type, disabled, guideLayer }) => type === 'text' && !disabled && !guideLayer)
    .toSorted((a, b) => a.start - b.start)
  const captions = texts.filter(isCaption)
  return (captions.length > 0 ? captions : texts)
    .flatMap((clip) =>
      textsOf(clip).map(({ time, text }, index, all) => ({
        start: Math.max(clip.start + time, startSec) - startSec,
        end:
          Math.min(clip.start + Math.min(all[index + 1]?.time ?? clip.duration, clip.duration), endSec) -
          startSec,
        text: withoutEmptyLines(text),
      })),
    )
    .filter(({ start, end, text }) => text && end > start)
}
