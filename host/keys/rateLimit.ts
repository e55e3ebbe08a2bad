/**
 * Counts the calls for each service in fixed windows and tells whether one more still fits.
 */
const RATE_LIMIT_WINDOW_MS = 60_000
const RATE_LIMIT_MAX = 120

export function createRateLimit(now: () => number = Date.now) {
  const windows = new Map<string, { start: number; count: number }>()
  return function checkRateLimit(service?: string): boolean {
    if (!service) return true
    let window = windows.get(service)
    if (!window || now() - window.start > RATE_LIMIT_WINDOW_MS) {
      window = { start: now(), count: 0 }
      windows.set(service, window)
    }
    // Refused calls count too: the 120th in a window passes, the 121st does not.
    window.count++
    return window.count <= RATE_LIMIT_MAX
  }
}
