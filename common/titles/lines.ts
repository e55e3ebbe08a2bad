import { marginFor, type ResponsivePlacement } from '@/common/frame'
import { isFree } from '@/common/layout'
import type { ClipProps, TimelineClip } from '@/common/project'
import { defaultTextMeasure, type TextMeasure } from '@/common/text'
import { hasOwnLines, widthsOf } from './size'

/** In percent of the frame: nearer to its side nobody puts the middle of a line. */
const LEAST_REACH = 10

/** Share of the frame's width that a title may take, which leaves a margin on both sides. */
export const WIDEST = 0.9

/** Lines that break at the sides of a frame. */
export const linesWithin = (width: number, scale: number) => ({
  textWidth: Math.ceil((100 * width) / scale),
  wrapToWidth: true,
  textHeight: undefined,
})

/** Whether lines break at the sides of a frame because they were too long for it, and nobody chose another width. */
export const breaksAtSides = ({ scale = 100, textWidth, wrapToWidth }: ClipProps, width: number): boolean =>
  Boolean(wrapToWidth) && textWidth === linesWithin(WIDEST * width, scale).textWidth

/** Lines that are as long as their words. */
export const FREE_LINES = { textWidth: undefined, wrapToWidth: undefined, textHeight: undefined }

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

/** What keeps a title in the frame that has new words or letters and would be cut off at a side. */
export function lineBreaksOf(clip: TimelineClip, width: number, measure = defaultTextMeasure()): ClipProps {
  const { props = {}, captionData, type } = clip
  const { posX = 0, scale = 100, rotation } = props
  const held = props.responsive
  const isHeld = held !== undefined && !captionData && type === 'text' && !rotation && !hasOwnLines(props)
  // Broken at the frame's sides for more words than it has now, it would stay in the middle.
  const isLoose = breaksAtSides(props, width)
  const isSet = Boolean(props.wrapToWidth && props.textWidth) && !isLoose
  if (!(isHeld || breaksAtFrame(clip)) || isSet) return {}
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
  const held = props.responsive
  if (!held?.isFitted || !textFit?.autoWrap || textFit.fixed) return null
  const free = { ...clip, props }
  return { ...free, props: { ...props, ...lineBreaksOf(free, width, measure) } }
}
