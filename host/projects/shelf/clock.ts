import { loadConfig, saveConfig } from '@/host/paths'

const DAY = 24 * 60 * 60 * 1000
/** Longer than most people leave their computer alone. */
const LEAP = 7 * DAY
const BELIEVED_AFTER = 3 * DAY

interface Clock {
  /** When somebody last asked. */
  last: number
  /** After a leap, the time has to go on from there for a while. */
  believedFrom: number
}

/** Whether things may be destroyed because of their age: a clock that was set wrong makes everything old. */
export function isClockBelieved(now = Date.now()): boolean {
  const config = loadConfig()
  const { last = now, believedFrom = 0 } = (config.clock ?? {}) as Partial<Clock>
  const isLeap = now - last > LEAP
  // Set back, it was wrong before.
  const from = isLeap ? now + BELIEVED_AFTER : now < last ? 0 : believedFrom
  saveConfig({ ...config, clock: { last: now, believedFrom: from } })
  return now >= from
}
