import { numberOr } from '@/common/basics'
import { type ClipProps, FRAME_PLACES, type PropsPatch, TEXT_LOOK, type TimelineClip } from '@/common/project'
import { textBoxPadding, textOf } from '@/common/text'
import { pathBox, pathSampler } from '@/ui/render/shapes'
import {
  cachedFitLayout,
  defaultTextMeasure,
  isItalic,
  lettersOf,
  type TextMeasure,
  type WordStyle,
} from '@/ui/render/text'
import { fontFamilyStack } from '@/ui/shell/fonts'

/** Share of the frame's width that a title may take, which leaves a margin on both sides. */
export const WIDEST = 0.9

const PLACE = [...FRAME_PLACES.map(({ name }) => name), 'scale']

/** Captions, and what is tied to a place of the frame, follow it by themselves. */
export const isInFrame = ({ captionData, props = {} }: TimelineClip) => !captionData && !props.responsive

/** Whether it may be moved and made smaller; what does so by keyframes was meant that way. */
export const isFree = (clip: TimelineClip) =>
  isInFrame(clip) && !PLACE.some((key) => clip.keyframes?.[key]?.length)

/** What lies on both sides of a text as part of its background. */
function paddingOf({ bgBoxEnabled, bgBoxPaddingX, backgroundShape }: ClipProps): number {
  const box = bgBoxEnabled ? 2 * numberOr(bgBoxPaddingX, TEXT_LOOK.bgBoxPaddingX.initial) : 0
  return box + textBoxPadding(backgroundShape as string | undefined)
}

/** Widths of the longest line and of the longest word, which can't be broken, with the background at their sides. */
export function widthsOf({ props = {} }: TimelineClip, measure: TextMeasure): { line: number; word: number } {
  const { pathData } = (props.textPath ?? {}) as { pathData?: string }
  const { w } = (props.textFit ?? {}) as { w?: number }
  const box = pathData ? pathBox(pathData).width : Number(w ?? props.textBoxWidth)
  if (box > 0) return { line: box, word: box }
  const text = String(props.text)
  const { widthOf } = lettersOf(props, text, Number(props.fontSize) || 48, measure)
  const padding = paddingOf(props)
  const longest = (pieces: string[]) => padding + Math.max(1, ...pieces.map(widthOf))
  return { line: longest(text.split('\n')), word: longest(text.split(/\s+/)) }
}

/** How wide a title is drawn; 0 for one that is turned. */
export function titleWidth(clip: TimelineClip, measure = defaultTextMeasure()): number {
  const { scale = 100, rotation, textWidth, wrapToWidth } = clip.props ?? {}
  const set = wrapToWidth ? Number(textWidth) : 0
  return rotation ? 0 : ((set || widthsOf(clip, measure).line) * scale) / 100
}

/** Whether its words run along a path, through the picture or in a box. */
const hasOwnLines = ({ textPath, titleMode, rollCrawl, textFit, textBoxWidth }: ClipProps) =>
  Boolean(textPath || textFit || textBoxWidth || titleMode || rollCrawl)

/** How high a title is drawn with all its lines; 0 for one that is turned or has lines of its own. */
export function titleHeight({ props = {} }: TimelineClip, measure = defaultTextMeasure()): number {
  const { scale = 100, rotation, textWidth, wrapToWidth } = props
  if (rotation || hasOwnLines(props)) return 0
  const text = String(props.text)
  const { height } = cachedFitLayout(
    {
      text,
      fontSize: Number(props.fontSize),
      fontFamily: fontFamilyStack(props.fontFamily, text),
      fontWeight: props.fontWeight as string | undefined,
      italic: isItalic(props.fontStyle),
      letterSpacing: Number(props.letterSpacing),
      lineHeight: Number(props.lineHeight),
      textTransform: props.textTransform as string | undefined,
      wordStyles: props.wordStyles as WordStyle[] | undefined,
      autoWrap: Boolean(wrapToWidth),
      boxW: Number(textWidth) || Infinity,
      boxH: Infinity,
    },
    measure,
  )
  return (height * scale) / 100
}

/** Lines that break at the sides of a frame. */
export const linesWithin = (width: number, scale: number) => ({
  textWidth: Math.ceil((100 * width) / scale),
  wrapToWidth: true,
  textHeight: undefined,
})

/** Whether a title is there to be read at once: its lines then break where the frame ends. */
export function breaksAtFrame(clip: TimelineClip): boolean {
  const { props = {} } = clip
  return clip.type === 'text' && isFree(clip) && !hasOwnLines(props) && !props.rotation
}

/** What keeps a title in the frame that has new words or letters and would be cut off on both sides. */
export function lineBreaksOf(clip: TimelineClip, width: number, measure = defaultTextMeasure()): ClipProps {
  const { posX = 0, scale = 100, wrapToWidth, textWidth } = clip.props ?? {}
  if (!breaksAtFrame(clip) || (wrapToWidth && textWidth)) return {}
  if ((widthsOf(clip, measure).line * scale) / 100 <= width) return {}
  return {
    ...linesWithin(WIDEST * width, scale),
    // It takes the whole frame, wherever it was begun.
    ...(posX && { posX: 0 }),
  }
}

/** Where texts are put on a line, in percent of the way: in its middle, or at the top of a circle. */
const MIDDLES = [50, 25]

/** Keeps a text that stands in the middle of its line there, also with other words or letters. */
export function centredOnPath(
  { props = {} }: TimelineClip,
  changes: PropsPatch,
  measure = defaultTextMeasure(),
): ClipProps {
  const path = props.textPath as
    | { pathData?: string | null; startOffset?: number; forceAlignment?: boolean }
    | undefined
  if (!path?.pathData || path.forceAlignment || 'textPath' in changes) return {}
  const widthOf = (props: ClipProps) => {
    const text = textOf({ props })
    return lettersOf(props, text, Number(props.fontSize) || 48, measure).widthOf(text)
  }
  const [old, now] = [widthOf(props), widthOf({ ...props, ...changes } as ClipProps)]
  if (now === old) return {}
  const half = 50 / pathSampler(path.pathData).length
  const middle = MIDDLES.find((place) => Math.abs(place - (path.startOffset ?? 0) - old * half) <= 1)
  if (middle === undefined) return {}
  return { textPath: { ...path, startOffset: Math.max(0, Math.round(middle - now * half)) } }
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
    ...centredOnPath(clip, { text }, measure),
  }
}
