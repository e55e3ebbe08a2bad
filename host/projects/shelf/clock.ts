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
  /** The leap that waits for that. */
  leap: number
  /** The longest pause that was none: some people come once a month. */
  habit: number
}

/** Whether things may be destroyed because of their age: a clock that was set wrong makes everything old. */
export function isClockBelieved(now = Date.now()): boolean {
  const known = (loadConfig().clock ?? {}) as Partial<Clock>
  const pause = now - (known.last ?? now)
  let { believedFrom = 0, leap = 0, habit = 0 } = known
  // Set back, it was wrong before.
  if (pause < 0) [believedFrom, leap, habit] = [0, 0, 0]
  else if (now >= believedFrom) [leap, habit] = [0, Math.max(habit, leap)]
  if (pause > Math.max(LEAP, 1.5 * habit)) [believedFrom, leap] = [now + BELIEVED_AFTER, pause]
  saveConfig({ clock: { last: now, believedFrom, leap, habit } satisfies Clock })
  return now >= believedFrom
}
