import { within } from '@/common/async'

const LONGEST_MS = 25_000

/** Lets requests wait for news, as long as whoever asks would stay on the line. */
export function createNews() {
  let tell = () => {}
  let next = new Promise<void>((resolve) => {
    tell = resolve
  })
  return {
    announce() {
      tell()
      next = new Promise<void>((resolve) => {
        tell = resolve
      })
    },
    async until(isThere: () => boolean, signal: AbortSignal): Promise<void> {
      const end = within(LONGEST_MS, signal)
      const late = new Promise((resolve) => end.addEventListener('abort', resolve, { once: true }))
      while (!isThere() && !end.aborted) await Promise.race([next, late])
    },
  }
}
