import type { Size } from '../geometry'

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

/** The largest size at which a word stays whole; its width is in shares of its letters' size. */
export const largestCaptionSize = (wordWidth: number, frame: Size) =>
  Math.floor((WIDEST * frame.width) / (wordWidth + 2 * CAPTION_PADDING) / captionFontSize(1, frame))
