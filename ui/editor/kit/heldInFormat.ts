import { clamp, hundredths, numberOr } from '@/common/basics'
import { ownSizeOf } from '@/common/editing'
import { FREE_MARGIN, MIDDLE_MARGIN, type ResponsivePlacement } from '@/common/frame'
import type { Size } from '@/common/geometry'
import { drawnPicture } from '@/common/layout'
import { type ClipProps, clipIs, type TimelineClip } from '@/common/project'
import type { TextMeasure } from '@/common/text'
import { asBroken, titleHeight, titleWidth, WIDEST } from '@/common/titles'
import type { NewFormat } from './newFormat'
import { titleInside } from './titleInside'

/** In pixels, as far as a frame lets it be seen. */
export function sizeOf(clip: TimelineClip, medium: Size | null, frame: Size, measure?: TextMeasure): Size {
  if (clip.type === 'text')
    return {
      width: Math.min(titleWidth(clip, measure), WIDEST * frame.width),
      height: Math.min(titleHeight(clip, measure), WIDEST * frame.height),
    }
  return ownSizeOf(clip, medium ? drawnPicture(clip, medium, frame) : undefined)
}

/** A title that grows on its way has room for that, also in a film with so many times as many pixels. */
function atLargest(clip: TimelineClip, finer: number): TimelineClip {
  const sizes = clip.keyframes?.scale?.map(({ value }) => Number(value)) ?? []
  const largest = sizes.length > 0 ? Math.max(...sizes) : numberOr(clip.props?.scale, 100)
  return { ...clip, props: { ...clip.props, scale: largest * finer } }
}

/**
 * What is held at a side takes up another share of a frame of another size: there it has as much room beside it as
 * before, and is seen whole. Captions and the like, which nobody has put there, only keep their share of its width, if any.
 */
export function heldInFormat(
  clip: TimelineClip,
  medium: Partial<Size> = {},
  { from, to, finer, measure }: NewFormat,
): ClipProps | null {
  const held = clip.props?.responsive as ResponsivePlacement | undefined
  const { width, height } = medium
  const isPicture = clipIs(clip, 'fitted')
  const picture = isPicture && width && height ? { width, height } : null
  if (held?.isFitted === undefined || (isPicture && !picture)) {
    const box = held && numberOr(clip.props?.textBoxWidth)
    return box ? { textBoxWidth: Math.round((box * to.width) / (from.width * finer)) } : null
  }
  const frame = { width: from.width * finer, height: from.height * finer }
  const same = picture ? clip : atLargest(clip, finer)
  const broken = asBroken(same, frame.width, measure)
  const old = broken ?? same
  const { posX: _, ...lines }: ClipProps =
    clip.type === 'text' ? titleInside(old, { from: frame, to, finer: 1, measure }) : {}
  const before = sizeOf(old, picture, frame, measure)
  const after = sizeOf({ ...old, props: { ...old.props, ...lines } }, picture, to, measure)
  const marginOf = (margin: number | undefined, side: keyof Size, anchor: string | undefined) => {
    // The distance that people have set is that of its middle.
    if (!held.isFitted) {
      if (anchor === 'center') return margin
      const own = numberOr(margin)
      const [half, then] = [(50 * before[side]) / frame[side], (50 * after[side]) / to[side]]
      // What reaches over the side does so with the same part.
      return hundredths(own < half ? (own * then) / half : own + then - half)
    }
    // In the middle nobody can tell how large it is.
    const half =
      margin === undefined || margin >= MIDDLE_MARGIN
        ? before[side] / 2
        : ((margin - FREE_MARGIN) / 100) * frame[side]
    const there = before[side] ? (half * after[side]) / before[side] : half
    return clamp(hundredths((100 * there) / to[side]) + FREE_MARGIN, 0, MIDDLE_MARGIN)
  }
  return {
    ...(!broken && lines),
    responsive: {
      ...held,
      marginX: marginOf(held.marginX, 'width', held.anchorX),
      marginY: marginOf(held.marginY, 'height', held.anchorY),
    },
  }
}
