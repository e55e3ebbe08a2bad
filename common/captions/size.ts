import { Lru } from '../basics'
import { fontFamilyStack } from '../fonts'
import type { Size } from '../geometry'
import { defaultTextMeasure, fitFontString, fontGeneration } from '../text'

/** Share of the frame's width that a box takes at most: 90 % of what its margins leave. */
const WIDEST = 0.9 * 0.9
/** At both sides of the text, in shares of its size. */
export const CAPTION_PADDING = 0.6

const longerSide = ({ width, height }: Size) => Math.max(width, height)

/** In pixels of the frame, by its longer side: an upright film is seen on a phone, where letters have to be as large. */
export const captionFontSize = (size: number, frame: Size) => (size / 24) * 0.03 * longerSide(frame)

/** Pixels that a line of a caption has in a frame. */
export const captionRoom = (fontSize: number, frame: Size) =>
  WIDEST * frame.width - 2 * CAPTION_PADDING * fontSize

const MEASURED = 100
/** Where a line may break; scripts without capital letters often write without blanks. */
const BREAKS = /\s+|\p{Lo}|(?<=\p{Pd})/u

const BLANK = 0.28
/** A line's height in shares of its letters, and the part of the frame's height that all lines take at most. */
const [LINE, HIGHEST] = [1.4, 0.87]

/** Lines that words take, all in shares of their size. */
function countLines(words: readonly number[], room: number): number {
  let [count, left] = [1, room]
  for (const word of words) {
    if (word > left) [count, left] = [count + 1, room]
    left -= word + BLANK
  }
  return count
}

/** Captions are drawn anew for each frame; their words are measured once until fonts change. */
const sizes = new Lru<number>(64)

/** The largest size at which all words of a text stay whole and all of its lines are seen. */
export const largestCaptionSize = (text: string, font: string, frame: Size): number =>
  sizes.get(JSON.stringify([fontGeneration(), font, text, frame.width, frame.height]), () => {
    const face = fitFontString(false, 400, MEASURED, fontFamilyStack(font, text))
    const words = text.split(BREAKS).map((word) => defaultTextMeasure()(word, face) / MEASURED)
    const most = (WIDEST * frame.width) / (Math.max(...words) + 2 * CAPTION_PADDING)
    let size = Math.floor(most / captionFontSize(1, frame))
    const isTooHigh = (letters: number) =>
      countLines(words, captionRoom(letters, frame) / letters) * LINE * letters > HIGHEST * frame.height
    while (isTooHigh(captionFontSize(size, frame))) size--
    return size
  })
