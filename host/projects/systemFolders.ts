/*
 * Tells where the user's data and documents lie, each with a place under the home folder to fall
 * back on.
 */
import { readFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'

export const userDataFolder = () => process.env.ZRQ_USER_DATA ?? join(homedir(), '.config', 'zerquill')

export function documentsFolder(): string {
  try {
    const dirs = readFileSync(join(homedir(), '.config', 'user-dirs.dirs'), 'utf8')
    // `"$HOME/Dokumente"` becomes that folder in the user's home; a commented line doesn't match.
    const named = /^XDG_DOCUMENTS_DIR="(.+)"/m.exec(dirs)?.[1]?.replace('$HOME', homedir())
    if (named) return named
  } catch {
    // no such list outside of Linux desktops
  }
  return join(homedir(), 'Documents')
}
