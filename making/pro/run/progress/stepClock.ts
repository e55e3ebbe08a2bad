/*
 * Times named steps, logs them and sums them up in one line. A step lies in a map of open starts
 * until its end moves it to the finished list, which the summary reads. Steps still open are
 * missing there, so closeAll has to come before summary if they are to count.
 */
import { clock as clockOf } from '@/making/excerpts'

const timeOfDay = (at: number) => new Date(at).toLocaleTimeString('de-DE')

/** 1:02:03 or 2:03. */
export const clockDuration = (ms: number): string => clockOf(Math.max(0, ms) / 1000)

interface ClockOptions {
  now?: () => number
  /** Hears of each step as it begins and ends. */
  onStep?: (name: string) => void
}

/** Notes how long the steps of a run take; several may be open at once. */
export function stepClock({ now = Date.now, onStep }: ClockOptions = {}) {
  const began = now()
  const open = new Map<string, number>()
  const done: { name: string; start: number; end: number }[] = []
  const tell = (name: string, text: string) => {
    onStep?.(name)
    console.log(`[ProPipeline Schritt] ${name}: ${text}`)
  }

  const clock = {
    start(name: string) {
      // An open name keeps its first start. Once ended, it may begin again and then counts as a
      // further entry.
      if (open.has(name)) return
      open.set(name, now())
      tell(name, `Start ${timeOfDay(now())}`)
    },
    end(name: string) {
      const start = open.get(name)
      if (start === undefined) return
      open.delete(name)
      const end = now()
      done.push({ name, start, end })
      tell(name, `Ende ${timeOfDay(end)} (${clockDuration(end - start)})`)
    },
    async time<T>(name: string, task: () => T | Promise<T>): Promise<T> {
      clock.start(name)
      try {
        // Awaited here so that the step ends when the task has settled, also when it fails.
        return await task()
      } finally {
        clock.end(name)
      }
    },
    closeAll() {
      for (const name of [...open.keys()]) clock.end(name)
    },
    summary(): string {
      const between = (start: number, end: number) =>
        `${clockDuration(end - start)} (${timeOfDay(start)}–${timeOfDay(end)})`
      // What took no time tells nobody anything.
      const steps = done
        .filter(({ start, end }) => end - start >= 500)
        .sort((a, b) => a.start - b.start)
        .map(({ name, start, end }) => `${name} ${between(start, end)}`)
      const whole = `Zeiten der Schritte — gesamt ${between(began, now())}`
      // Without a finished step of at least half a second the second part is empty and drops out
      // together with its colon.
      return [whole, steps.join(' · ')].filter(Boolean).join(': ')
    },
  }
  return clock
}
