import { clamp } from '@/common/basics'
import type { Size } from '@/common/geometry'

/** A rectangle of the window, in pixels. */
export type AnchorRect = Pick<DOMRect, 'top' | 'bottom' | 'left' | 'right'>

const GAP = 4
const MARGIN = 8
const LEAST_HEIGHT = 120

const windowSize = (): Size =>
  typeof window === 'undefined'
    ? { width: 1280, height: 720 }
    : { width: window.innerWidth, height: window.innerHeight }

function opensAbove(anchor: AnchorRect, height: number, margin: number, page: Size): boolean {
  const below = page.height - anchor.bottom - margin
  return below < height && anchor.top - margin > below
}

/** Where a popover of a known size goes: below its anchor and in line with its left edge when there is room. */
export function placePopover(
  anchor: AnchorRect,
  width: number,
  height: number,
  margin = MARGIN,
): { top: number; left: number; placement: 'below' | 'above'; align: 'left' | 'right' } {
  const page = windowSize()
  const above = opensAbove(anchor, height, margin, page)
  const top = above ? anchor.top - height - GAP : anchor.bottom + GAP
  const toRight = anchor.left + width > page.width - margin
  const left = toRight ? anchor.right - width : anchor.left
  return {
    top: clamp(top, margin, Math.max(margin, page.height - height - margin)),
    left: clamp(left, margin, Math.max(margin, page.width - width - margin)),
    placement: above ? 'above' : 'below',
    align: toRight ? 'right' : 'left',
  }
}

export interface PopoverPosition {
  /** The popover's left edge, or its right one when it is aligned right. */
  left: number
  top?: number
  bottom?: number
  maxHeight: number
  /** The anchor's width. */
  width: number
}

/** Where a popover goes that may scroll when it is too high. */
export function popoverPosition(
  anchor: AnchorRect,
  size: { width: number; height: number },
  align: 'left' | 'right',
  page = windowSize(),
): PopoverPosition {
  const above = opensAbove(anchor, size.height, MARGIN, page)
  const room = above ? anchor.top : page.height - anchor.bottom
  const left =
    align === 'right'
      ? clamp(anchor.right, Math.min(size.width, page.width - 2 * MARGIN) + MARGIN, page.width - MARGIN)
      : clamp(anchor.left, MARGIN, Math.max(MARGIN, page.width - MARGIN - size.width))
  const isPoint = anchor.left === anchor.right
  if (isPoint && size.height > room - GAP - MARGIN) {
    // A menu at the pointer may slide beside it; cut off, it would hide its last entries.
    const top = clamp(anchor.bottom, MARGIN, Math.max(MARGIN, page.height - MARGIN - size.height))
    return { left, top, maxHeight: page.height - 2 * MARGIN, width: 0 }
  }
  return {
    left,
    ...(above ? { bottom: page.height - anchor.top + GAP } : { top: anchor.bottom + GAP }),
    maxHeight: Math.max(LEAST_HEIGHT, room - 12),
    width: anchor.right - anchor.left,
  }
}
