import { countPassing, Lru } from '../basics'
import { fontFamilyStack } from '../fonts'
import type { Size } from '../geometry'
import { computeFitLayout, defaultTextMeasure, fitFontString, fontGeneration, wordsIn } from '../text'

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

/** A line's height in shares of its letters, and the part of the frame's height that all lines take at most. */
const [LINE, HIGHEST] = [1.4, 0.87]

/** Captions are drawn anew for each frame; their words are measured once until fonts change. */
const sizes = new Lru<number>(64)

/** The largest size at which all words of a text stay whole and all of its lines are seen. */
export const largestCaptionSize = (text: string, font: string, frame: Size): number =>
  sizes.get(JSON.stringify([fontGeneration(), font, text, frame.width, frame.height]), () => {
    const [fontFamily, measure] = [fontFamilyStack(font, text), defaultTextMeasure()]
    const face = fitFontString(false, 400, MEASURED, fontFamily)
    // A line may break behind a hyphen.
    const pieces = wordsIn(text).flatMap((word) => word.split(/(?<=\p{Pd})/u))
    const widest = Math.max(0, ...pieces.map((piece) => measure(piece, face) / MEASURED))
    const most = (WIDEST * frame.width) / (widest + 2 * CAPTION_PADDING)
    const wholeAt = Array.from({ length: most / captionFontSize(1, frame) }, (_, i) => i + 1)
    const box = { text, fontFamily, lineHeight: LINE, autoWrap: true, boxH: frame.height }
    const heightOf = (fontSize: number) =>
      computeFitLayout({ ...box, fontSize, boxW: captionRoom(fontSize, frame) }, measure).height
    return countPassing(wholeAt, (size) => heightOf(captionFontSize(size, frame)) <= HIGHEST * frame.height)
  })
