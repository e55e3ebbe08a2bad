import type { EditorState } from '@/common/project'

/** Shares of the frame's width and height on each side. */
export const ACTION_SAFE_INSET = 0.05
export const TITLE_SAFE_INSET = 0.1

/** Canvas pixels within which an edge or a middle jumps onto a line. */
export const SNAP_DISTANCE_PX = 8
/** The same for the edges and middles of other clips. */
export const CLIP_SNAP_THRESHOLD_PX = 6

export type GuideAreas = Partial<EditorState['safeAreas']> | null | undefined

export function safeAreaGuideLines(areas: GuideAreas, length: number): number[] {
  if (!areas || !length) return []
  const shares = [
    ...(areas.actionSafe ? [ACTION_SAFE_INSET, 1 - ACTION_SAFE_INSET] : []),
    ...(areas.titleSafe ? [TITLE_SAFE_INSET, 1 - TITLE_SAFE_INSET] : []),
    ...(areas.ruleOfThirds ? [1 / 3, 2 / 3] : []),
    ...(areas.centerCross ? [1 / 2] : []),
  ]
  return shares.map((share) => share * length)
}
