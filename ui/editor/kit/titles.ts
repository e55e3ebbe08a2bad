import { type ClipProps, FRAME_PLACES, type PropsPatch, type TimelineClip } from '@/common/project'
import { pathBox } from '@/ui/render/shapes'
import { defaultTextMeasure, lettersOf, type TextMeasure } from '@/ui/render/text'

/** Percent of the frame's width that a title may take, which leaves a margin on both sides. */
const WIDEST = 0.9

const PLACE = [...FRAME_PLACES.map(({ name }) => name), 'scale']

/** Captions, and what is tied to a place of the frame, follow it by themselves. */
export const isInFrame = ({ captionData, props = {} }: TimelineClip) => !captionData && !props.responsive

/** Whether it may be moved and made smaller; what does so by keyframes was meant that way. */
export const isFree = (clip: TimelineClip) =>
  isInFrame(clip) && !PLACE.some((key) => clip.keyframes?.[key]?.length)

interface Fit {
  fixed?: boolean
  w?: number
}

/** Widths of the longest line and of the longest word, which can't be broken. */
function widthsOf({ props = {} }: TimelineClip, measure: TextMeasure): { line: number; word: number } {
  const { pathData } = (props.textPath ?? {}) as { pathData?: string }
  const box = pathData ? pathBox(pathData).width : Number((props.textFit as Fit)?.w ?? props.textBoxWidth)
  if (box > 0) return { line: box, word: box }
  const text = String(props.text)
  const { widthOf } = lettersOf(props, text, Number(props.fontSize) || 48, measure)
  const longest = (pieces: string[]) => Math.max(1, ...pieces.map(widthOf))
  return { line: longest(text.split('\n')), word: longest(text.split(/\s+/)) }
}

/** Lines that would stick out of the frame break, long words grow smaller. */
export function titleInside(clip: TimelineClip, width: number, x: number, measure: TextMeasure): ClipProps {
  const { scale = 100, wrapToWidth, textWidth, textFit } = clip.props ?? {}
  // Its lines break where the frame ends.
  if (textFit && !(textFit as Fit).fixed) return {}
  const { line, word } = widthsOf(clip, measure)
  const fitting = Math.floor(Math.min(scale, (100 * WIDEST * width) / word) * 10) / 10
  const widest = Math.ceil((100 * WIDEST * width) / fitting)
  const wide = wrapToWidth && textWidth ? Number(textWidth) : line
  const room = Math.max(0, (width - (Math.min(wide, widest) * fitting) / 100) / 2)
  return {
    posX: Math.round(Math.min(room, Math.max(-room, x))),
    scale: fitting,
    ...(wide > widest && { textWidth: widest, wrapToWidth: true, textHeight: undefined }),
  }
}

/** Whether a title is there to be read at once: its lines then break where the frame ends. */
export function breaksAtFrame(clip: TimelineClip): boolean {
  const { textPath, titleMode, rollCrawl, rotation, textFit, textBoxWidth } = clip.props ?? {}
  const hasOwnLines = textPath || textFit || textBoxWidth || titleMode || rollCrawl
  return clip.type === 'text' && isFree(clip) && !hasOwnLines && !rotation
}

/** What keeps a title in the frame that has new words or letters and would be cut off on both sides. */
export function lineBreaksOf(clip: TimelineClip, width: number, measure = defaultTextMeasure()): ClipProps {
  const { posX = 0, scale = 100, wrapToWidth, textWidth } = clip.props ?? {}
  if (!breaksAtFrame(clip) || (wrapToWidth && textWidth)) return {}
  if ((widthsOf(clip, measure).line * scale) / 100 <= width) return {}
  return {
    textWidth: Math.floor((100 * WIDEST * width) / scale),
    wrapToWidth: true,
    textHeight: undefined,
    // It takes the whole frame, wherever it was begun.
    ...(posX && { posX: 0 }),
  }
}

/** What a title gets with other words: its name on the timeline and its line breaks. */
export function writtenTitle(
  clip: TimelineClip,
  text: string,
  width: number,
  measure?: TextMeasure,
): PropsPatch {
  return {
    text,
    title: text,
    ...lineBreaksOf({ ...clip, props: { ...clip.props, text } }, width, measure),
  }
}
