import { padded } from '@/common/basics'
import type { FrameRate } from '@/common/graphics'
import { ticksToFrame } from '@/common/time'

/** HH:MM:SS:FF of a time in ticks; broadcast rates can skip frame numbers to keep up with the clock. */
export function formatGraphicTimecode(ticks: number, fps: FrameRate, dropFrame = false): string {
  const rate = Math.max(1, Math.round(fps.num / fps.den))
  let frame = Math.max(0, ticksToFrame(ticks, fps))
  const drops = dropFrame && fps.den === 1001 && (rate === 30 || rate === 60)
  if (drops) {
    const dropped = rate / 15
    const perMinute = rate * 60 - dropped
    const perTenMinutes = 10 * perMinute + dropped
    const rest = frame % perTenMinutes
    frame +=
      9 * dropped * Math.floor(frame / perTenMinutes) +
      (rest > dropped ? dropped * Math.floor((rest - dropped) / perMinute) : 0)
  }
  const seconds = Math.floor(frame / rate)
  const clock = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, seconds % 60]
  return `${clock.map((part) => padded(part)).join(':')}${drops ? ';' : ':'}${padded(frame % rate)}`
}
