import type { LayoutRecord } from '@/ui/editor/state'

export const LEFT_WIDTH = { min: 360, max: 960, unset: 420 }
export const RIGHT_WIDTH = { min: 280, max: 720, unset: 280 }
/**
 * Unless somebody sets its height, it takes most of the window: the picture comes first. In high windows
 * it grows by all that five tracks don't need, up to `most`; in low ones it leaves room for two.
 */
const UPPER_TIER = { min: 200, unset: 360, share: 0.52, most: 0.6, tracks: 460, twoTracks: 360 }

const unsetHeight = (windowHeight: number) =>
  Math.min(
    windowHeight - UPPER_TIER.twoTracks,
    Math.max(
      UPPER_TIER.unset,
      Math.round(windowHeight * UPPER_TIER.share),
      Math.min(windowHeight - UPPER_TIER.tracks, Math.round(windowHeight * UPPER_TIER.most)),
    ),
  )

/** The sizes of the window's frame; a side panel may ask for more than was stored. */
export function frameSizes(
  layout: LayoutRecord,
  rightPanelMinWidth: number = RIGHT_WIDTH.min,
  windowHeight = 0,
) {
  const leftWidth = layout.leftSidebarWidth ?? LEFT_WIDTH.unset
  const rightWidth = Math.max(layout.rightSidebarWidth ?? RIGHT_WIDTH.unset, rightPanelMinWidth)
  return {
    upperTierHeight: Math.max(UPPER_TIER.min, layout.upperTierHeight ?? unsetHeight(windowHeight)),
    leftWidth,
    rightWidth,
    showLeft: layout.leftSidebarVisible !== false && leftWidth > 0,
    showRight: layout.rightSidebarVisible !== false && rightWidth > 0,
  }
}
