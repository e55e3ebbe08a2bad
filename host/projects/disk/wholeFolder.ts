import { randomBytes } from 'node:crypto'
import { mkdir, readdir, rename, stat } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { removeTree } from './removeTree'

/** Hidden, so that nobody lists a project which is still being made. */
const PREFIX = '.zq-making-'
/** Copying a large project to a slow disk takes hours. */
const ABANDONED_MS = 48 * 60 * 60 * 1000

/** Has a folder filled beside its place and puts it there when it is whole; a failure or a kill leaves no half of it. */
export async function makeFolder(target: string, fill: (folder: string) => Promise<unknown>): Promise<void> {
  const folder = join(dirname(target), PREFIX + randomBytes(6).toString('hex'))
  await mkdir(folder)
  try {
    await fill(folder)
    await rename(folder, target)
  } catch (error) {
    // On a full disk, half a copy would keep the rest of the room.
    await removeTree(folder, 0, 0).catch(() => {})
    throw error
  }
}

export async function isAbandoned(path: string): Promise<boolean> {
  if (!basename(path).startsWith(PREFIX)) return false
  const times = await Promise.all(
    [path, ...(await readdir(path)).map((name) => join(path, name))].map((at) => stat(at)),
  )
  return times.every(({ mtimeMs }) => Date.now() - mtimeMs > ABANDONED_MS)
}
