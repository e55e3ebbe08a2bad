import { closeSync, openSync, writeSync } from 'node:fs'
import { attempt } from '@/common/basics'

/** Characters of a log's tail that stay in memory. */
const RING_BUFFER_BYTES = 64 * 1024

export interface RingLog {
  /** Begins anew: the file holds one run of the backend. */
  open(): void
  append(stream: string, chunk: string | Buffer): void
  tail(): string
}

/** The output of one run of a backend, each line with its source. A log that can't be written fails nobody. */
export function createRingLog(file: () => string, label: string, most = RING_BUFFER_BYTES): RingLog {
  let handle: number | null = null
  let tail = ''
  const write = (text: string) => {
    if (handle === null) return
    // A full disk must not end what is being logged.
    attempt(() => writeSync(handle!, text))
  }
  return {
    tail: () => tail,
    open() {
      tail = ''
      // Without a file the tail alone keeps the output.
      attempt(() => {
        if (handle !== null) closeSync(handle)
        handle = null
        handle = openSync(file(), 'w', 0o600)
      })
      write(`--- ${label} opened ${new Date().toISOString()} ---\n`)
    },
    append(stream, chunk) {
      const lines = chunk.toString().split('\n').filter(Boolean)
      if (lines.length === 0) return
      const text = `${lines.map((line) => `[${stream}] ${line}`).join('\n')}\n`
      write(text)
      tail = (tail + text).slice(-most)
    },
  }
}
