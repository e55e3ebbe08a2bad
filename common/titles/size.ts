import { numberOr, sum } from '@/common/basics'
import { pathBox } from '@/common/graphics'
import { type ClipProps, TEXT_LOOK, type TimelineClip } from '@/common/project'
import {
  cachedFitLayout,
  defaultTextMeasure,
  fitStyleOf,
  isFittedText,
  lettersOf,
  type TextMeasure,
  textBoxPadding,
  textsOf,
} from '@/common/text'
import { fontFamilyStack } from '../fonts'

/** All that a title says while it is shown: there is room for each of its texts. */
const saidBy = (clip: TimelineClip): string[] => textsOf(clip).map(({ text }) => text)

/** What lies on both sides of a text as part of its background. */
function paddingOf({ bgBoxEnabled, bgBoxPaddingX, backgroundShape }: ClipProps): number {
  const shape = textBoxPadding(backgroundShape as string | undefined)
  return shape || (bgBoxEnabled ? 2 * numberOr(bgBoxPaddingX, TEXT_LOOK.bgBoxPaddingX.initial) : 0)
}

/** Widths of the longest line and of the longest word, which can't be broken, with the background at their sides. */
export function widthsOf(clip: TimelineClip, measure: TextMeasure): { line: number; word: number } {
  const { props = {} } = clip
  const { pathData } = props.textPath ?? {}
  const { fixed, w } = props.textFit ?? {}
  const box = pathData ? pathBox(pathData).width : Number((fixed && w) || props.textBoxWidth)
  if (box > 0) return { line: box, word: box }
  const texts = saidBy(clip)
  const { widthOf } = lettersOf(props, texts.join(''), Number(props.fontSize) || 48, measure)
  const longest = (end: RegExp) =>
    paddingOf(props) + Math.max(1, ...texts.flatMap((text) => text.split(end)).map(widthOf))
  return { line: longest(/\n/), word: longest(/\s+/) }
}

/** How wide a title is drawn; 0 for one that is turned. */
export function titleWidth(clip: TimelineClip, measure = defaultTextMeasure()): number {
  const { scale = 100, rotation, textWidth, wrapToWidth } = clip.props ?? {}
  const set = wrapToWidth ? Number(textWidth) : 0
  return rotation ? 0 : ((set || widthsOf(clip, measure).line) * scale) / 100
}

/** Whether its words run along a path, through the picture or in a box. */
export const hasOwnLines = (props: ClipProps) =>
  Boolean(
    props.textPath?.pathData ||
      isFittedText(props) ||
      props.textBoxWidth ||
      props.titleMode ||
      props.rollCrawl,
  )

/** How high a title is drawn with all its lines; 0 for one that is turned or has lines of its own. */
export function titleHeight(clip: TimelineClip, measure = defaultTextMeasure()): number {
  const { props = {} } = clip
  const { scale = 100, rotation, textWidth, wrapToWidth } = props
  if (rotation || hasOwnLines(props)) return 0
  const room = wrapToWidth && Number(textWidth) ? Math.max(1, Number(textWidth) - paddingOf(props)) : Infinity
  const box = props.bgBoxEnabled ? 2 * numberOr(props.bgBoxPaddingY, TEXT_LOOK.bgBoxPaddingY.initial) : 0
  const heights = saidBy(clip).map((text) => {
    const { lines, height } = cachedFitLayout(
      {
        ...fitStyleOf(props),
        text,
        fontSize: Number(props.fontSize),
        fontFamily: fontFamilyStack(props.fontFamily, text),
        autoWrap: Boolean(wrapToWidth),
        boxW: room,
        boxH: Infinity,
      },
      measure,
    )
    // The page breaks a word that is longer than its line.
    const { widthOf } = lettersOf(props, text, Number(props.fontSize) || 48, measure)
    const rows = lines.map((line) => Math.max(1, Math.ceil(widthOf(line) / room)))
    return (height * sum(rows)) / lines.length
  })
  return ((Math.max(...heights) + box) * scale) / 100
}
