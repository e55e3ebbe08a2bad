import { createHash } from 'node:crypto'
import { mkdir, rename, stat } from 'node:fs/promises'
import { homedir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { messageOf } from '@/common/basics'
import { isSnap } from '@/platform/programs/find.mjs'

/** Where a browser in a box keeps a profile: it is refused all hidden folders, and has a /tmp of its own. */
function placeInBox(wanted: string): string {
  const name = `${basename(wanted)}-${createHash('sha256').update(wanted).digest('hex').slice(0, 12)}`
  return join(homedir(), 'snap', 'chromium', 'common', 'zerquill', name)
}

const lastUseOf = async (profile: string) =>
  (await stat(join(profile, 'Default', 'Preferences')).catch(() => null))?.mtimeMs ?? 0

const unlessGone = (error: NodeJS.ErrnoException) => {
  if (error.code !== 'ENOENT') throw error
}

/**
 * Where this browser may keep a profile. What pages remembered in another browser, such as all chats, goes along: people
 * install a second browser, or remove the first one.
 */
export async function profilePlace(program: string, wanted: string): Promise<string> {
  const inBox = placeInBox(wanted)
  const [place, other] = isSnap(program) ? [inBox, wanted] : [wanted, inBox]
  if ((await lastUseOf(other)) <= (await lastUseOf(place))) return place
  // Both can have been used: what gives way stays beside it.
  const former = `${place}.former-${Date.now()}`
  try {
    await mkdir(dirname(place), { recursive: true })
    await rename(place, former).catch(unlessGone)
    await rename(other, place)
  } catch (error) {
    console.warn(`[Shell] ${other} stays where it is:`, messageOf(error))
    await rename(former, place).catch(() => {})
  }
  return place
}

/** Without a locale that knows umlauts, the browser crashes over a path that has one. */
export function localeFor({ LC_ALL, LC_CTYPE, LANG }: NodeJS.ProcessEnv): Record<string, string> {
  const locale = LC_ALL || LC_CTYPE || LANG || ''
  return process.platform === 'linux' && !/utf-?8/i.test(locale) ? { LC_ALL: 'C.UTF-8' } : {}
}
