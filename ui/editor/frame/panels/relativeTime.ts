/**
 * Turns a timestamp in milliseconds into German text: below one day an age in its largest unit,
 * rounded down, so 3599 seconds read "vor 59 Min.", and from then on the clock time.
 */
const MINUTE = 60
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR

/** How long ago a moment was, for people. */
export function formatRelativeTime(timestamp: number, now = Date.now()): string {
  const seconds = (now - timestamp) / 1000
  if (seconds < 1) return 'Jetzt'
  if (seconds < MINUTE) return `vor ${Math.floor(seconds)}s`
  if (seconds < HOUR) return `vor ${Math.floor(seconds / MINUTE)} Min.`
  if (seconds < DAY) return `vor ${Math.floor(seconds / HOUR)} Std.`
  return new Date(timestamp).toLocaleTimeString('de-DE', { hour: '2-digit', minute: '2-digit' })
}
