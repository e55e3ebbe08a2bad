/*
 * Chooses the spacing of ruler marks in whole frames, from the zoom and the frame rate, and lists
 * the marks between two times in ticks.
 */
import type { FrameRate } from '@/common/graphics'
import { frameToTicks, TICKS_PER_SECOND } from '@/common/time'
import { formatGraphicTimecode } from '../../editing'

const MULTIPLES = [1, 2, 5, 10, 15, 30, 60, 120, 300, 600, 1800, 3600]
const MAJOR_WIDTH = 60
const MINOR_WIDTH = 8
const MOST_STEPS = 20_000

/** Steps that fall on whole seconds or divide one. */
function frameSteps({ num, den }: FrameRate): number[] {
  const rate = Math.max(1, Math.round(num / den))
  const divisors = Array.from({ length: rate - 1 }, (_, i) => i + 1).filter((step) => rate % step === 0)
  return [...divisors, ...MULTIPLES.map((multiple) => rate * multiple)]
}

/** The marks of a ruler between two times: labelled ones, and finer ones where there is room. */
export function timeRulerTicks([from, to]: readonly [number, number], pxPerSecond: number, fps: FrameRate) {
  if (!(pxPerSecond > 0) || from > to) return []
  const pxPerFrame = (pxPerSecond * fps.den) / fps.num
  const steps = frameSteps(fps)
  const major = steps.find((step) => step * pxPerFrame >= MAJOR_WIDTH) ?? steps.at(-1)!
  // The finer step has to divide the major one, or labelled frames would be skipped. At 30 fps and
  // 100 px per second a frame is 3.33 px wide: major is 30 (100 px), minor 3 (10 px).
  const minor =
    steps.find((step) => step < major && major % step === 0 && step * pxPerFrame >= MINOR_WIDTH) ?? major
  const firstFrame = (from * fps.num) / (TICKS_PER_SECOND * fps.den)
  const ticks: { t: number; major: boolean; label: string | null }[] = []
  // Starts at the first multiple of `minor` in range; the tiny allowance keeps a rounding error
  // from skipping a mark exactly at `from`.
  let frame = Math.ceil(firstFrame / minor - 1e-9) * minor
  for (let count = 0; count < MOST_STEPS; count++, frame += minor) {
    const t = frameToTicks(frame, fps)
    if (t > to) break
    const isMajor = frame % major === 0
    ticks.push({ t, major: isMajor, label: isMajor ? formatGraphicTimecode(t, fps) : null })
  }
  return ticks
}
