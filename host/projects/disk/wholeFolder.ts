import { randomBytes } from 'node:crypto'
import { mkdir, readdir, rename, stat } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { isRunning } from '@/platform/processes'
import { COMPUTER } from './computer'
import { timeThere } from './lock'
import { removeTree } from './removeTree'

/** Hidden, so that nobody lists a project which is still being made. */
const PREFIX = '.zq-making-'
/** Copying a large project to a slow disk takes hours; other computers can't be asked whether they still do. */
const ABANDONED_MS = 48 * 60 * 60 * 1000

/** Beside its place; its name says who fills it. */
export const asideIn = (parent: string) =>
  join(parent, PREFIX + [randomBytes(6).toString('hex'), process.pid, COMPUTER].join('.'))

export const isAside = (path: string) => basename(path).startsWith(PREFIX)

/**
 * Has a folder filled that nobody lists until it gets its place; a failure leaves nothing of it: on a full disk, half a
 * copy would keep the rest of the room.
 */
export async function fillAside<T>(parent: string, fill: (folder: string) => Promise<T>): Promise<T> {
  const folder = asideIn(parent)
  await mkdir(folder).catch((error) => {
    // Nobody knows this folder; the one around it is what refuses.
    throw Object.assign(error, { path: parent })
  })
  return fill(folder).catch(async (error) => {
    await removeTree(folder, 0, 0).catch(() => {})
    throw error
  })
}

/** Has a folder filled beside its place and puts it there when it is whole; a failure or a kill leaves no half of it. */
export async function makeFolder(target: string, fill: (folder: string) => Promise<unknown>): Promise<void> {
  await fillAside(dirname(target), async (folder) => {
    await fill(folder)
    await rename(folder, target)
  })
}

/** Whether nobody fills a folder any more: half of a large project may take the rest of the room. */
export async function isAbandoned(path: string): Promise<boolean> {
  if (!isAside(path)) return false
  const [, pid, ...computer] = basename(path).split('.').slice(1)
  if (computer.join('.') === COMPUTER && !isRunning(Number(pid))) return true
  const times = await Promise.all(
    [path, ...(await readdir(path)).map((name) => join(path, name))].map((at) => stat(at)),
  )
  const now = await timeThere(dirname(path))
  return times.every(({ mtimeMs }) => now - mtimeMs > ABANDONED_MS)
}
