import { appendFileSync, renameSync, statSync } from 'node:fs'

interface RollingLogOptions {
  /** Characters that stay in memory. */
  keep: number
  /** Asked at each write; null while there is none. */
  file: () => string | null
  /** Past this size the file moves aside, over an older one. */
  maxBytes: number
}

const sizeOf = (file: string) => statSync(file, { throwIfNoEntry: false })?.size ?? 0

/** The output of a child: its end in memory, all of it in a file that spans restarts. */
export function createRollingLog({ keep, file, maxBytes }: RollingLogOptions) {
  let ring = ''
  return {
    text: () => ring,
    add(text: string) {
      ring = (ring + text).slice(-keep)
      try {
        const target = file()
        if (!target) return
        if (sizeOf(target) > maxBytes) renameSync(target, `${target}.1`)
        appendFileSync(target, text)
      } catch {
        // a full disk must not end what is being logged
      }
    },
  }
}
