import { clamp, tenths } from '@/common/basics'
import type { ClipProps, TimelineClip } from '@/common/project'
import { isFittedText } from '@/common/text'
import { FREE_LINES, linesWithin, WIDEST, widthsOf } from '@/common/titles'
import type { NewFormat } from './newFormat'

/** How a title was made; its place from the middle as a share of the frame's width. */
interface Made {
  x: number
  scale: number
  lines: ClipProps
  /** The width of the frame at whose sides they break. */
  brokenAt?: number
}

/** What other frames have changed of a title, so that it gets it back. */
interface Narrowed {
  /** The frame that it was made in, and the share of it, seen from the middle, that it reaches over. */
  home: { width: number; reach: number }
  made: Made
  became: ClipProps
}

/** One that moved until now knows its other frames in another way. */
function narrowedOf({ props }: Pick<TimelineClip, 'props'>): Narrowed | undefined {
  const known = props?.narrowed as Narrowed | undefined
  return known?.home && known
}

/** What people have changed since is theirs. */
function madeOf(clip: TimelineClip, width: number): Made {
  const { posX = 0, scale = 100, textWidth, wrapToWidth, textHeight } = clip.props ?? {}
  const isAtSides = textWidth === linesWithin(WIDEST * width, scale).textWidth
  const now: Made = {
    x: posX / width,
    scale,
    lines: { textWidth, wrapToWidth, textHeight },
    brokenAt: isAtSides ? width : undefined,
  }
  const { made = now, became = {} } = narrowedOf(clip) ?? {}
  const { lines, brokenAt } = became.textWidth === textWidth ? made : now
  return {
    x: became.posX === posX ? made.x : now.x,
    scale: became.scale === scale ? made.scale : scale,
    lines,
    brokenAt,
  }
}

/** A title as it is in a film with so many times as many pixels, with all that is known of it. */
export function titleAsFine(clip: TimelineClip, finer: number): TimelineClip {
  if (finer === 1) return clip
  const inPixels = ({ posX = 0, scale = 100 }: ClipProps) => ({ posX: posX * finer, scale: scale * finer })
  const known = narrowedOf(clip)
  const { brokenAt } = known?.made ?? {}
  const narrowed = known && {
    home: { ...known.home, width: Math.round(known.home.width * finer) },
    made: {
      ...known.made,
      scale: known.made.scale * finer,
      brokenAt: brokenAt && Math.round(brokenAt * finer),
    },
    became: { ...known.became, ...inPixels(known.became) },
  }
  return { ...clip, props: { ...clip.props, ...inPixels(clip.props ?? {}), narrowed } }
}

const setWidth = ({ textWidth, wrapToWidth }: ClipProps) => (wrapToWidth ? Number(textWidth) || 0 : 0)

/**
 * A title in a frame of another width: lines that would stick out break, long words grow smaller. Back in its own frame
 * it stands as before.
 */
export function titleInside(own: TimelineClip, { from: old, to, finer, measure }: NewFormat): ClipProps {
  const clip = titleAsFine(own, finer)
  const [from, width] = [Math.round(old.width * finer), to.width]
  const { textFit, textPath, posX = 0, scale: now = 100 } = clip.props ?? {}
  // Its lines break where the frame ends.
  if (isFittedText({ textFit }) && !textFit?.fixed && !textPath?.pathData) return {}
  const { line, word } = widthsOf(clip, measure)
  const made = madeOf(clip, from)
  const known = narrowedOf(clip)?.home
  const reached = (2 * Math.abs(posX) + ((setWidth(clip.props ?? {}) || line) * now) / 100) / from
  const home = known && known.width !== from ? known : { width: from, reach: Math.ceil(100 * reached) / 100 }

  const isHome = home.width === width
  const share = isHome ? Math.max(WIDEST, home.reach) : WIDEST
  const fitting = (100 * share * width) / word
  const scale = fitting < made.scale ? Math.floor(fitting * 10) / 10 : made.scale
  const within = linesWithin(share * width, scale)
  const isFree = made.brokenAt !== undefined && made.brokenAt !== width
  // A project that was saved no longer names what was free.
  const lines = { ...FREE_LINES, ...(!isFree && made.lines) }
  const wide = setWidth(lines) || line
  const room = Math.max(0, (share * width - (Math.min(wide, within.textWidth) * scale) / 100) / 2)
  const became = {
    posX: tenths(clamp(made.x * width, -room, room)),
    scale,
    ...(wide > within.textWidth ? within : lines),
  }
  return { ...became, narrowed: { home, made, became } }
}

/** A title that goes along with the one above or below it, and finds its way back to its own frame by itself. */
export function laidAlong(laid: ClipProps, posX: number, width: number): ClipProps {
  const narrowed = narrowedOf({ props: laid })
  if (!narrowed || narrowed.home.width === width) return {}
  return { posX, narrowed: { ...narrowed, became: { ...narrowed.became, posX } } }
}
