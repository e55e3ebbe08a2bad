import { counted } from '@/common/basics'

/** How long a run may show no sign of life. */
const STALL_MS = 30 * 60 * 1000
const LOOK_EVERY_MS = 30 * 1000
/** A look that comes so many times too late follows a sleep. */
const LATE_LOOKS = 4

export interface Stall {
  silentMs: number
  /** The last sign of life. */
  what: string
}

interface WatchdogOptions {
  stallMs?: number
  lookEveryMs?: number
  now?: () => number
  onStall(stall: Stall): void
}

const live = new Set<{ beat(what?: string): void }>()

/** Any gateway that speaks shows that the way there is open. */
export function beatAllWatchdogs(what?: string): void {
  for (const watchdog of live) watchdog.beat(what)
}

/** Ends a run that hangs. While somebody else is to act, nothing counts. */
export function createStallWatchdog(options: WatchdogOptions) {
  const { stallMs = STALL_MS, lookEveryMs = LOOK_EVERY_MS, now = Date.now, onStall } = options
  let at = now()
  let last = 'Start'
  let stall: Stall | null = null
  let waits = 0
  let looked = at

  const watchdog = {
    beat(what?: string) {
      at = now()
      if (what) last = what
    },
    check(): boolean {
      const isLate = now() - looked > LATE_LOOKS * lookEveryMs
      looked = now()
      // The computer slept: nobody could show a sign of life.
      if (isLate && !stall) {
        at = now()
        return false
      }
      const silentMs = now() - at
      if (stall || waits > 0 || silentMs < stallMs) return false
      stall = { silentMs, what: last }
      watchdog.stop()
      onStall(stall)
      return true
    },
    /** The run waits for the user or for its turn. */
    async whileWaiting<T>(wait: Promise<T>): Promise<T> {
      waits++
      try {
        return await wait
      } finally {
        waits--
        watchdog.beat()
      }
    },
    stop() {
      clearInterval(timer)
      live.delete(watchdog)
    },
    stalled: () => stall,
  }
  const timer = setInterval(watchdog.check, lookEveryMs)
  live.add(watchdog)
  return watchdog
}

export function describeSilence(ms: number): string {
  const minutes = Math.max(1, Math.round(ms / 60_000))
  if (minutes < 60) return counted(minutes, 'Minute', 'Minuten')
  const rest = minutes % 60
  const hours = counted(Math.floor(minutes / 60), 'Stunde', 'Stunden')
  return rest ? `${hours} ${counted(rest, 'Minute', 'Minuten')}` : hours
}
