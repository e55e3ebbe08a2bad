/*
 * Writes ticks as the timecode of their frame, with times before zero shown as frame 0.
 */
import type { FrameRate } from '@/common/graphics'
import { frameTimecode, ticksToFrame } from '@/common/time'

export const formatGraphicTimecode = (ticks: number, fps: FrameRate): string =>
  frameTimecode(Math.max(0, ticksToFrame(ticks, fps)), fps.num / fps.den)
