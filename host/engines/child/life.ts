import type { ChildProcess } from 'node:child_process'
import { startFailure } from '@/host/ground/process'

/** Something the engine started may hold its output open long after it has gone. */
const LAST_WORDS_MS = 1000

interface ProcessEnd {
  code: number | null
  signal: NodeJS.Signals | null
  /** Why it did not even start. */
  notStarted?: string
}

/** Tells once when a process has gone, and everything it said has been heard. */
export const whenGone = (
  child: ChildProcess,
  program: string,
  errorText: () => string,
): Promise<ProcessEnd> =>
  new Promise((resolve) => {
    child.on('error', ({ message }) => {
      if (child.pid === undefined) resolve({ code: null, signal: null, notStarted: message })
    })
    const end = (code: number | null, signal: NodeJS.Signals | null) =>
      resolve({ code, signal, notStarted: startFailure(program, code, errorText()) ?? undefined })
    child.on('exit', (code, signal) => setTimeout(() => end(code, signal), LAST_WORDS_MS).unref())
    child.on('close', end)
  })
