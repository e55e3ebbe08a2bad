/** The smallest rate at which every common frame and sample rate has whole steps. */
export const TICKS_PER_SECOND = 254_016_000_000

/** How far a time may miss a frame boundary and still count as lying on it. */
export const TICK_SNAP_TOLERANCE = 1000

/** `num / den` frames per second. */
export interface FrameRate {
  num: number
  den: number
}

const TICKS = BigInt(TICKS_PER_SECOND)

function floorDiv(a: bigint, b: bigint): bigint {
  const quotient = a / b
  return a % b !== 0n && a < 0n ? quotient - 1n : quotient
}

const nearestDiv = (a: bigint, b: bigint) => floorDiv(2n * a + b, 2n * b)

export const secondsToTicks = (seconds: number) => Math.round(seconds * TICKS_PER_SECOND)

export const ticksToSeconds = (ticks: number) => ticks / TICKS_PER_SECOND

export function frameToTicks(frame: number, { num, den }: FrameRate): number {
  if (!Number.isInteger(frame)) return Math.round((frame * TICKS_PER_SECOND * den) / num)
  return Number(nearestDiv(BigInt(frame) * TICKS * BigInt(den), BigInt(num)))
}

export const ticksToFrame = (ticks: number, { num, den }: FrameRate): number =>
  Number(floorDiv(BigInt(Math.round(ticks)) * BigInt(num), TICKS * BigInt(den)))

export function snapTicksToFrame(ticks: number, rate: FrameRate): number {
  const frame = nearestDiv(BigInt(Math.round(ticks)) * BigInt(rate.num), TICKS * BigInt(rate.den))
  return frameToTicks(Number(frame), rate)
}

/** The boundary that the time practically lies on, else the start of its frame. */
export function quantizeTicks(ticks: number, rate: FrameRate): number {
  const snapped = snapTicksToFrame(ticks, rate)
  return Math.abs(snapped - ticks) <= TICK_SNAP_TOLERANCE
    ? snapped
    : frameToTicks(ticksToFrame(ticks, rate), rate)
}
