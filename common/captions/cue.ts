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
