import { appendFileSync, writeFileSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { attempt, messageOf } from '@/common/basics'
import type { ServiceResult } from '@/common/results'

const TAIL_CHARS = 16_384

interface LogFileOptions {
  /** Asked at first use, since the folder may not be known earlier; it may throw. */
  path: () => string
  /** Names the file in its first line. */
  name: string
  /** Marks the console's copy. */
  tag: string
  /** Ordinary lines stay out of the console; warnings never do. */
  isQuiet?: boolean
}

export interface LogFile {
  log(...parts: unknown[]): void
  warn(...parts: unknown[]): void
  /** The end of the file. */
  read(): Promise<ServiceResult<{ path: string; content: string }, { path: string }>>
}

/** A log that starts empty in every process and never breaks what it tells about. */
export function createLogFile({ path, name, tag, isQuiet = false }: LogFileOptions): LogFile {
  let file: string | undefined
  const open = (): string => {
    if (file !== undefined) return file
    file = ''
    // A full disk must not end a call.
    attempt(() => {
      file = path()
      writeFileSync(file, `--- ${name} opened ${new Date().toISOString()} ---\n`)
    })
    return file
  }
  const write = (level: 'log' | 'warn', parts: unknown[]) => {
    const text = parts.map((part) => (typeof part === 'string' ? part : JSON.stringify(part))).join(' ')
    const target = open()
    if (target) attempt(() => appendFileSync(target, `[${new Date().toISOString()}] [${level}] ${text}\n`))
    if (level === 'warn') console.warn(tag, text)
    else if (!isQuiet) console.log(tag, text)
  }

  return {
    log: (...parts) => write('log', parts),
    warn: (...parts) => write('warn', parts),
    async read() {
      const target = open()
      if (!target) return { ok: false, error: 'log file unavailable' }
      try {
        return { ok: true, path: target, content: (await readFile(target, 'utf8')).slice(-TAIL_CHARS) }
      } catch (error) {
        return { ok: false, error: messageOf(error), path: target }
      }
    },
  }
}
