import { whenSilent } from '@/common/async'
import { counted } from '@/common/basics'

/** How long a run may show no sign of life. */
const STALL_MS = 30 * 60 * 1000

export interface Stall {
  silentMs: number
  /** The last sign of life. */
  what: string
}

const live = new Set<{ beat(what?: string): void }>()

/** Any gateway that speaks shows that the way there is open. */
export function beatAllWatchdogs(what?: string): void {
  for (const watchdog of live) watchdog.beat(what)
}

/** Ends a run that hangs. While somebody else is to act, nothing counts. */
export function createStallWatchdog({ onStall }: { onStall(stall: Stall): void }) {
  let last = 'Start'
  let stall: Stall | null = null
  let waits = 0
  let timer: ReturnType<typeof setInterval>

  const watchdog = {
    beat(what = last) {
      last = what
      clearInterval(timer)
      if (waits > 0 || !live.has(watchdog)) return
      timer = whenSilent(STALL_MS, () => {
        watchdog.stop()
        stall = { silentMs: STALL_MS, what: last }
        onStall(stall)
      }).timer
    },
    /** The run waits for the user or for its turn. */
    async whileWaiting<T>(wait: Promise<T>): Promise<T> {
      waits++
      watchdog.beat()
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
  live.add(watchdog)
  watchdog.beat()
  return watchdog
}

export function describeSilence(ms: number): string {
  const minutes = Math.max(1, Math.round(ms / 60_000))
  if (minutes < 60) return counted(minutes, 'Minute', 'Minuten')
  const rest = minutes % 60
  const hours = counted(Math.floor(minutes / 60), 'Stunde', 'Stunden')
  return rest ? `${hours} ${counted(rest, 'Minute', 'Minuten')}` : hours
}
