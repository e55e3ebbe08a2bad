let lastStamp = 0

/** The time in milliseconds, later than every one given out before, so that quick gestures get ids of their own. */
export function timeStamp(): number {
  lastStamp = Math.max(Date.now(), lastStamp + 1)
  return lastStamp
}
