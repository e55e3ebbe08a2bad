import { isSameTime, type TimelineTrack } from '@/common/project'
import { formatTimecode } from '@/common/time'
import type { timelineOperations } from '../operations'
import { type ClipDrag, tooltipAt } from './drag'
import type { MagneticTarget } from './targets'

export type MoveOperations = Pick<
  ReturnType<typeof timelineOperations>,
  'onMoveToExistingTrack' | 'onMoveToNewTrackAtIndex'
>

export interface MoveContext {
  drag: ClipDrag
  operations: MoveOperations
  tracks(): TimelineTrack[]
}

/** Where the pointer holds the clips now. */
export interface HeldAt {
  /** Seconds since the press. */
  travel: number
  /** Another track or a new one; null over their own. */
  elsewhere: MagneticTarget | null
  /** Pixels by which they are drawn up or down. */
  shiftY: number
  point: { clientX: number; clientY: number }
}

export interface Mover {
  step(held: HeldAt): void
  finish(): void
}

/** Start of the clip at the pointer, with the nearer of its two edges on a snap point. */
export function snappedStart(drag: ClipDrag, travel: number): number {
  const start = Math.max(0, drag.moved(drag.clip.start, travel))
  const end = start + drag.clip.duration
  const lead = drag.snap('lead', start)
  const trail = drag.snap('trail', end)
  const useLead = lead !== null && (trail === null || Math.abs(lead - start) <= Math.abs(trail - end))
  drag.show({ snapTime: useLead ? lead : trail })
  if (useLead) return Math.max(0, lead)
  return trail === null ? start : Math.max(0, trail - drag.clip.duration)
}

const CATCH_PX = 8

/** How near to the edges of an empty stretch a clip comes to lie beside its neighbours. */
export const catchingWithin = ({ editor, pxPerSec }: ClipDrag) =>
  editor.getState().snapping ? CATCH_PX / pxPerSec() : 0

type Landings = Parameters<MoveOperations['onMoveToExistingTrack']>[2]

export const layElsewhere = ({ drag, operations }: MoveContext, to: MagneticTarget, landings: Landings) =>
  to.type === 'track'
    ? operations.onMoveToExistingTrack(drag, to.trackId, landings)
    : operations.onMoveToNewTrackAtIndex(drag, to.insertIndex, landings)

export const trackUnder = ({ tracks }: MoveContext, { elsewhere }: HeldAt) =>
  elsewhere?.type === 'track' ? tracks().find(({ id }) => id === elsewhere.trackId) : undefined

/** Marks the place where clips would lie; the time tells it where that place is out of sight. */
export function showLanding(
  { drag }: MoveContext,
  { point }: HeldAt,
  track: TimelineTrack | undefined,
  start: number,
  { duration, drawnAt }: { duration: number; drawnAt: number },
) {
  const isDrawnThere = isSameTime(start, drawnAt)
  const isMarked = track && !(isDrawnThere && track.id === drag.track.id)
  drag.show({
    landing: isMarked ? { trackId: track.id, start, duration } : null,
    tooltip:
      track && !isDrawnThere
        ? { ...tooltipAt(point), text: formatTimecode(start, drag.editor.getState().fps) }
        : null,
  })
}
