import { padded } from '@/common/basics'

/** A text on screen; times in timeline seconds. */
export interface Cue {
  start: number
  end: number
  text: string
}

/** HH:MM:SS and milliseconds behind the separator, which is the comma in SRT and the point in WebVTT. */
export function captionTime(milliseconds: number, separator = ','): string {
  const seconds = Math.floor(milliseconds / 1000)
  const clock = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, seconds % 60]
  return `${clock.map((part) => padded(part)).join(':')}${separator}${padded(milliseconds % 1000, 3)}`
}

const nearestMilliseconds = (seconds: number) => Math.round(seconds * 1000)

/** Entries in the order given, with an empty line between them. */
export const srtText = (cues: readonly Cue[], toMilliseconds = nearestMilliseconds) =>
  cues
    .map(({ start, end, text }, index) => {
      const times = [start, end].map((time) => captionTime(toMilliseconds(time)))
      return `${index + 1}\n${times.join(' --> ')}\n${text}\n`
    })
    .join('\n')

export interface CaptionClip {
  id: string
  start: number
  duration: number
  title?: string
  captionData?: { text?: string }
}

/** Captions as FFmpeg takes them for a stream of the film. */
export const generateSRTForEmbedding = (clips: readonly CaptionClip[]) =>
  srtText(
    clips
      .toSorted((a, b) => a.start - b.start)
      .map(({ start, duration, captionData, title }) => ({
        start,
        end: start + duration,
        text: captionData?.text || title || '',
      })),
  )
