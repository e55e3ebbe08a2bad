import { constants } from 'node:fs'
import { copyFile, lstat, mkdir, readdir, realpath, rename, symlink, unlink } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { isEqualOrUnder, messageOf, pathExists, withFileAlone } from '@/host/ground'
import { MEDIA_FOLDERS } from './layout'
import { removeTree } from './removeTree'

const RECORDS: readonly [folder: string, records: RegExp][] = [
  ['timeline', /^(timeline[\w-]*|unsaved)\.json(\.bak)?$/],
  ['timeline/history', /^(timeline|turn)_[\w-]*\.json$/],
  ['assets', /^index\.json(\.bak)?$/],
  ['cache', /^proxy-queue\.json$/],
]

/** What a folder is called that is about to take the place of a link. */
const READY = '.taken-in'

/**
 * Has the folders with a project's records in the project itself. The user may have moved them by a link, and a stranger
 * may have led them to another project: what is written from now on changes nothing there. Records are copied, folders
 * stay linked.
 */
export async function takeInRecords(projectPath: string): Promise<void> {
  for (const [folder, records] of RECORDS) {
    const path = join(projectPath, folder)
    await withFileAlone(path, () => takeIn(path, projectPath, records))
  }
}

/**
 * Has new media in the project, too, where a stranger has led their folders to other files of the user's. One with files
 * of the project was moved by the user, and stays linked.
 */
export async function takeInMedia(projectPath: string, ownFiles: () => Promise<string[]>): Promise<void> {
  for (const folder of ['assets/media', ...Object.values(MEDIA_FOLDERS)]) {
    const path = join(projectPath, folder)
    if (!(await lstat(path).catch(() => null))?.isSymbolicLink()) continue
    const own = (await ownFiles()).filter((file) => file.startsWith(`${folder}/`))
    const areThere = await Promise.all(own.map((file) => pathExists(join(projectPath, file))))
    const isEmpty = (await readdir(path).catch(() => [])).length === 0
    if (!isEmpty && !areThere.includes(true)) await withFileAlone(path, () => takeIn(path, projectPath))
  }
}

async function takeIn(path: string, projectPath: string, records?: RegExp): Promise<void> {
  const ready = path + READY
  const found = await lstat(path).catch(() => null)
  if (!found && (await pathExists(ready))) return rename(ready, path)
  if (!found?.isSymbolicLink()) return
  const [real, project] = await Promise.all([realpath(path).catch(() => null), realpath(projectPath)])
  // Its disk may be back later.
  if (!real || isEqualOrUnder(real, project)) return

  const part = join(dirname(path), `${basename(path)}.part`)
  await removeTree(part, 0, 0)
  await removeTree(ready, 0, 0)
  await mkdir(part)
  for (const entry of await readdir(real, { withFileTypes: true })) {
    const [from, to] = [join(real, entry.name), join(part, entry.name)]
    if (entry.isDirectory()) await symlink(from, to, 'junction')
    else if (!records)
      await symlink(from, to).catch((error) => console.warn(`[TakeIn] ${from}:`, messageOf(error)))
    else if (entry.isFile() && records.test(entry.name)) await copyFile(from, to, constants.COPYFILE_FICLONE)
  }
  await rename(part, ready)
  await unlink(path)
  await rename(ready, path)
}
