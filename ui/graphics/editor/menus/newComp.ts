/*
 * Makes complete, valid settings for a new composition out of partial or missing ones.
 */
import { type CompSettings, type FrameRate, LARGEST_SIDE } from '@/common/graphics'
import { frameToTicks, secondsToTicks, snapTicksToFrame } from '@/common/time'

const USUAL = { width: 1920, height: 1080, fps: { num: 30, den: 1 }, seconds: 10 }

/**
 * Rounds and limits a side: 0.4 rounds to 0 and is raised to 1, while -5 or a missing value gives
 * the usual side.
 */
const side = (value: unknown, usual: number) =>
  Number.isFinite(value) && (value as number) > 0
    ? Math.min(LARGEST_SIDE, Math.max(1, Math.round(value as number)))
    : usual

/** Settings that a composition can have, as close as possible to those given; no layer can end within a frame. */
export function newCompParams(given: Partial<CompSettings> | null): CompSettings {
  const { width, height, fps, duration = 0, background } = given ?? {}
  const rate: FrameRate = fps && fps.num > 0 && fps.den > 0 ? fps : USUAL.fps
  const length = Number.isFinite(duration) && duration > 0 ? duration : secondsToTicks(USUAL.seconds)
  // The duration is snapped to whole frames first and then raised to one frame, so a length that
  // snaps to 0 still gives one.
  return {
    width: side(width, USUAL.width),
    height: side(height, USUAL.height),
    fps: { num: rate.num, den: rate.den },
    duration: Math.max(frameToTicks(1, rate), snapTicksToFrame(length, rate)),
    background: background || '#000000',
  }
}
