/*
 * Works out the horizontal place, scale and line width of a title for a new frame, from the widths
 * of its longest line and longest word.
 */
import { clamp, numberOr, tenths } from '@/common/basics'
import type { ClipProps, TimelineClip } from '@/common/project'
import { isFittedText } from '@/common/text'
import { breaksAtSides, FREE_LINES, linesWithin, WIDEST, widthsOf } from '@/common/titles'
import type { NewFormat } from './newFormat'

const setWidth = ({ textWidth, wrapToWidth }: ClipProps) => (wrapToWidth ? Number(textWidth) || 0 : 0)

/** A title in a frame of another width: lines that would stick out break, long words grow smaller. */
export function titleInside(clip: TimelineClip, { from, to, finer, measure }: NewFormat): ClipProps {
  const { textFit, textPath, textWidth, wrapToWidth, textHeight, ...props } = clip.props ?? {}
  // Its lines break where the frame ends.
  if (isFittedText({ textFit }) && !textFit?.fixed && !textPath?.pathData) return {}
  const [own, x] = [numberOr(props.scale, 100) * finer, numberOr(props.posX)]
  const set = { textWidth, wrapToWidth, textHeight }
  // The frame only got finer, so place and scale grow alike; the set width stays, as the scale
  // applies on top of it.
  if (to.width === from.width * finer) return { posX: x * finer, scale: own, ...set }
  const { line, word } = widthsOf(clip, measure)
  // The scale in percent at which the longest word just fits: 1200 wide in a 1080 frame gives 100
  // * 0.9 * 1080 / 1200 = 81.
  const fitting = (100 * WIDEST * to.width) / word
  const scale = fitting < own ? Math.floor(fitting * 10) / 10 : own
  const within = linesWithin(WIDEST * to.width, scale)
  const lines = breaksAtSides(clip.props ?? {}, from.width) ? FREE_LINES : set
  const wide = setWidth(lines) || line
  // How far the middle may move to either side; 0 when the lines fill the width.
  const room = Math.max(0, (WIDEST * to.width - (Math.min(wide, within.textWidth) * scale) / 100) / 2)
  return {
    posX: tenths(clamp((x * to.width) / from.width, -room, room)),
    scale,
    ...(wide > within.textWidth ? within : lines),
  }
}
