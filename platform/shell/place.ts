import { createHash } from 'node:crypto'
import { homedir } from 'node:os'
import { basename, join } from 'node:path'
import { isSnap } from '@/platform/programs/find.mjs'

/** Where this browser may keep a profile: one in a box is refused all hidden folders, and has a /tmp of its own. */
export function profilePlace(program: string, wanted: string): string {
  if (!isSnap(program)) return wanted
  const name = `${basename(wanted)}-${createHash('sha256').update(wanted).digest('hex').slice(0, 12)}`
  return join(homedir(), 'snap', 'chromium', 'common', 'zerquill', name)
}

/** Without a locale that knows umlauts, the browser crashes over a path that has one. */
export function localeFor({ LC_ALL, LC_CTYPE, LANG }: NodeJS.ProcessEnv): Record<string, string> {
  const locale = LC_ALL || LC_CTYPE || LANG || ''
  return process.platform === 'linux' && !/utf-?8/i.test(locale) ? { LC_ALL: 'C.UTF-8' } : {}
}
