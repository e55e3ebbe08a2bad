import { numberOr } from '@/common/basics'
import type { EditorAction } from '@/common/editing'
import { fontFamilyStack } from '@/common/fonts'
import type { ResponsivePlacement } from '@/common/frame'
import { finerThanHd, type Size } from '@/common/geometry'
import { pathBox, pathSampler } from '@/common/graphics'
import { isFree } from '@/common/layout'
import { isPinned } from '@/common/motion'
import {
  type ClipProps,
  canvasOf,
  type EditorState,
  findClip,
  type PropsPatch,
  TEXT_LOOK,
  type TimelineClip,
} from '@/common/project'
import {
  cachedFitLayout,
  defaultTextMeasure,
  isFittedText,
  isItalic,
  lettersOf,
  type TextMeasure,
  textBoxPadding,
  textOf,
  type WordStyle,
} from '@/common/text'
import { marginFor } from './responsivePins'

/** In percent of the frame: nearer to its side nobody puts the middle of a line. */
const LEAST_REACH = 10

/** Share of the frame's width that a title may take, which leaves a margin on both sides. */
export const WIDEST = 0.9

/** What lies on both sides of a text as part of its background. */
function paddingOf({ bgBoxEnabled, bgBoxPaddingX, backgroundShape }: ClipProps): number {
  const box = bgBoxEnabled ? 2 * numberOr(bgBoxPaddingX, TEXT_LOOK.bgBoxPaddingX.initial) : 0
  return box + textBoxPadding(backgroundShape as string | undefined)
}

/** Widths of the longest line and of the longest word, which can't be broken, with the background at their sides. */
export function widthsOf({ props = {} }: TimelineClip, measure: TextMeasure): { line: number; word: number } {
  const { pathData } = props.textPath ?? {}
  const { fixed, w } = props.textFit ?? {}
  const box = pathData ? pathBox(pathData).width : Number((fixed && w) || props.textBoxWidth)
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
const hasOwnLines = (props: ClipProps) =>
  Boolean(
    props.textPath?.pathData ||
      isFittedText(props) ||
      props.textBoxWidth ||
      props.titleMode ||
      props.rollCrawl,
  )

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

/** Letters, stickers and shapes are measured for HD: a finer film has them larger, unless somebody chose how large. */
export const scaleInFrame = ({ props = {} }: Pick<TimelineClip, 'props'>, frame: Size): ClipProps =>
  (props.scale ?? 100) === 100 && finerThanHd(frame) > 1
    ? { scale: Math.round(100 * finerThanHd(frame)) }
    : {}

/** Whether a title is there to be read at once: its lines then break where the frame ends. */
export function breaksAtFrame(clip: TimelineClip): boolean {
  const { props = {} } = clip
  return clip.type === 'text' && isFree(clip) && !hasOwnLines(props) && !props.rotation
}

/** How wide a title can be that is held at a side, with its middle at a distance that people have set. */
function roomAt({ anchorX, marginX = 0, isFitted }: ResponsivePlacement, width: number): number {
  const reach = Math.min(marginX, 100 - marginX)
  return anchorX === 'center' || isFitted || reach < LEAST_REACH ? WIDEST * width : (2 * reach * width) / 100
}

/** Lines that are as long as their words. */
export const FREE_LINES = { textWidth: undefined, wrapToWidth: undefined, textHeight: undefined }

/** What keeps a title in the frame that has new words or letters and would be cut off at a side. */
export function lineBreaksOf(clip: TimelineClip, width: number, measure = defaultTextMeasure()): ClipProps {
  const { props = {}, captionData, type } = clip
  const { posX = 0, scale = 100, wrapToWidth, textWidth, rotation } = props
  const held = props.responsive as ResponsivePlacement | undefined
  const isHeld = held !== undefined && !captionData && type === 'text' && !rotation && !hasOwnLines(props)
  const isSet = Boolean(wrapToWidth && textWidth)
  // Broken at the frame's sides for more words than it has now, it would stay in the middle.
  const isLoose = isSet && held?.isFitted && textWidth === linesWithin(WIDEST * width, scale).textWidth
  if (!(isHeld || breaksAtFrame(clip)) || (isSet && !isLoose)) return {}
  const line = (widthsOf(clip, measure).line * scale) / 100
  const room = isHeld ? roomAt(held, width) : width
  const breaks = line > room ? linesWithin(Math.min(room, WIDEST * width), scale) : isLoose ? FREE_LINES : {}
  if (isHeld)
    return held.isFitted
      ? { ...breaks, responsive: { ...held, marginX: marginFor(Math.min(line, WIDEST * width), width) } }
      : breaks
  // A wide one takes the whole frame, wherever it was begun; another one moves in from the side.
  const most = Math.max(0, (WIDEST * width - line) / 2)
  const isOut = Math.abs(posX) > (width - line) / 2
  return { ...breaks, ...(posX && isOut && { posX: Math.round(Math.sign(posX) * most) || 0 }) }
}

/** A held title whose lines break by themselves, with these as its own: so it can be measured. Null for all others. */
export function asBroken(clip: TimelineClip, width: number, measure?: TextMeasure): TimelineClip | null {
  const { textFit, ...props }: ClipProps = { ...clip.props, ...FREE_LINES }
  const held = props.responsive as ResponsivePlacement | undefined
  if (!held?.isFitted || !textFit?.autoWrap || textFit.fixed) return null
  const free = { ...clip, props }
  return { ...free, props: { ...props, ...lineBreaksOf(free, width, measure) } }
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

/** Keeps a title with more lines in the frame, where all of it was before. */
function placeOfLines(
  clip: TimelineClip,
  old: TimelineClip,
  height: number,
  measure?: TextMeasure,
): ClipProps {
  const { responsive, posY = 0 } = clip.props ?? {}
  const held = responsive as ResponsivePlacement | undefined
  const [before, now] = [old, clip].map((title) =>
    Math.min(titleHeight(title, measure), WIDEST * height),
  ) as [number, number]
  if (clip.type !== 'text' || clip.captionData || !now || now === before) return {}
  if (held) return held.isFitted ? { responsive: { ...held, marginY: marginFor(now, height) } } : {}
  const isOut = Math.abs(posY) > (height - now) / 2 && Math.abs(posY) <= (height - before) / 2
  return isOut && isFree(clip)
    ? { posY: Math.round((Math.sign(posY) * (WIDEST * height - now)) / 2) || 0 }
    : {}
}

/** What keeps a title in the frame, and at the side that holds it, when it was another one before. */
function laidAnew(
  clip: TimelineClip,
  old: TimelineClip,
  { width, height }: Size,
  measure?: TextMeasure,
  breaks = lineBreaksOf(clip, width, measure),
): ClipProps {
  const there = { ...clip, props: { ...clip.props, ...breaks } }
  return { ...breaks, ...placeOfLines(there, old, height, measure) }
}

const sizeOf = (title: TimelineClip) =>
  `${widthsOf(title, defaultTextMeasure()).line * (title.props?.scale ?? 100)} ${titleHeight(title)}`

/** Titles that are held at a side stay beside it, each by its own width, with other letters or another box than before. */
export const heldAnew = (state: EditorState, before: readonly TimelineClip[]): EditorAction[] =>
  before.flatMap((old) => {
    const clip = findClip(state.tracks, old.id)?.clip
    const held = clip?.props?.responsive as ResponsivePlacement | undefined
    if (clip?.type !== 'text' || !held?.isFitted || sizeOf(clip) === sizeOf(old)) return []
    const frame = canvasOf(state)
    const broken = asBroken(clip, frame.width)
    const laid = laidAnew(broken ?? clip, old, frame)
    const props = broken ? { responsive: laid.responsive ?? held } : laid
    const payload = { clipId: clip.id, props }
    return Object.keys(props).length > 0 ? [{ type: 'UPDATE_CLIP_PROPS', payload }] : []
  })

/** All words of a pinned title stay on its surface, as wide for their height as before: more of them get smaller. */
function sizeOnSurface(clip: TimelineClip, measure?: TextMeasure): ClipProps {
  const size = clip.props?.cornerPinSize as Size | undefined
  const high = titleHeight(clip, measure)
  if (!size || !high) return {}
  const width = Math.max(titleWidth(clip, measure), (high * size.width) / size.height)
  return { cornerPinSize: { width, height: (width * size.height) / size.width } }
}

/** What a title gets with other words: its name on the timeline, its line breaks and a place for them. */
export function writtenTitle(
  clip: TimelineClip,
  text: string,
  frame: Size,
  measure?: TextMeasure,
): PropsPatch {
  const { width } = frame
  if (isPinned(clip)) {
    const written = { ...clip, props: { ...clip.props, text } }
    return { text, title: text, ...sizeOnSurface(written, measure) }
  }
  const broken = asBroken(clip, width, measure)
  if (broken) {
    const { responsive } = writtenTitle(broken, text, frame, measure)
    return { text, title: text, ...(responsive !== undefined && { responsive }) }
  }
  // What somebody has put half outside stays there.
  const wasWhole =
    (clip.props?.responsive as ResponsivePlacement | undefined)?.isFitted ||
    Object.keys(lineBreaksOf(clip, width, measure)).every((name) => name === 'responsive')
  const written = { ...clip, props: { ...clip.props, text } }
  return {
    text,
    title: text,
    ...laidAnew(written, clip, frame, measure, wasWhole ? undefined : {}),
    ...centredOnPath(clip, { text }, measure),
  }
}
