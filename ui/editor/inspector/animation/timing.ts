import { clamp } from '@/common/basics'
import type { ClipAnimation, ClipLoopAnimation } from '@/common/project'
import { preciseTime } from '@/common/time'

const MIN_ANIMATION_MS = 100
const MIN_LOOP_SPAN_MS = 100

/** How long a clip's ways in and out last, in milliseconds. */
export function lengthsOf(animation: ClipAnimation | undefined) {
  const combo = animation?.combo
  if (combo) return { isCombo: true, in: combo.durationMs ?? 0, out: combo.durationMs ?? 0 }
  return { isCombo: false, in: animation?.in?.durationMs ?? 0, out: animation?.out?.durationMs ?? 0 }
}

/** A wanted length that leaves the other side as it is. */
export function clampAnimationDuration(
  wanted: number,
  side: 'in' | 'out',
  animation: ClipAnimation | undefined,
  total: number,
): number {
  const lengths = lengthsOf(animation)
  const limit = lengths.isCombo ? total : total - lengths[side === 'in' ? 'out' : 'in']
  return Math.max(MIN_ANIMATION_MS, Math.min(Math.round(wanted), Math.max(MIN_ANIMATION_MS, limit)))
}

/** As far as it lies in the clip: what was cut off since may hold its ends. */
export const loopRangeOf = (loop: ClipLoopAnimation, total: number) => ({
  start: clamp(loop.startMs ?? 0, 0, total),
  end: clamp(loop.endMs ?? total, 0, total),
})

export function withLoopEdge(
  loop: ClipLoopAnimation,
  edge: 'start' | 'end',
  wanted: number,
  total: number,
): ClipLoopAnimation {
  const { start, end } = loopRangeOf(loop, total)
  if (edge === 'start')
    return { ...loop, startMs: Math.max(0, Math.min(Math.round(wanted), end - MIN_LOOP_SPAN_MS)) }
  const endMs = Math.max(Math.round(wanted), start + MIN_LOOP_SPAN_MS)
  return { ...loop, endMs: endMs < total ? endMs : undefined }
}

export function formatSecondsShort(seconds: number): string {
  if (!Number.isFinite(seconds)) return '0s'
  const tenths = Math.round(seconds * 10)
  return tenths < 600 ? `${(tenths / 10).toFixed(1)}s` : preciseTime(seconds)
}

export const formatLength = (ms: number) =>
  ms < 1000 ? `${Math.round(ms)}ms` : formatSecondsShort(ms / 1000)
