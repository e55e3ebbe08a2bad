import { clipText } from '../basics'

const TITLE_LENGTH = 25

/** The name that a caption has on the timeline: its words, cut short. */
export function captionTitle(text: string): string {
  const line = text.replaceAll('\n', ' ')
  return line.length > TITLE_LENGTH ? clipText(line, TITLE_LENGTH - 2) : line
}
