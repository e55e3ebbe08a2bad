import { appendFileSync, renameSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { attempt } from '@/common/basics'
import type { ConsoleLine } from '@/platform/shell'

const MOVED_ABOVE = 20 * 1024 ** 2
const LONGEST_MESSAGE = 2000

export function consoleLogLine({ level, text, source, line }: ConsoleLine, now: number): string {
  const script = source
    ?.replace(/[?#].*/, '')
    .split('/')
    .at(-1)
  const place = source ? ` (${script}:${line ?? ''})` : ''
  const word = level === 'error' ? 'ERROR' : 'WARN'
  return `${new Date(now).toISOString()} ${word} ${text.slice(0, LONGEST_MESSAGE)}${place}`
}

/**
 * Keeps the pages' last words, also when the terminal that started the application has gone. What can't be written never
 * disturbs the window.
 */
export function openConsoleLog(userData: string) {
  const path = join(userData, 'renderer-console.log')
  attempt(() => {
    if (statSync(path).size > MOVED_ABOVE) renameSync(path, `${path}.1`)
  })
  attempt(() => appendFileSync(path, `--- window opened ${new Date().toISOString()} ---\n`))
  return (line: ConsoleLine) => attempt(() => appendFileSync(path, `${consoleLogLine(line, Date.now())}\n`))
}
