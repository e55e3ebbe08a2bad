import { mkdir, stat } from 'node:fs/promises'
import { dirname } from 'node:path'
import { codeOf } from './failures'
import { pathExists } from './paths'

type Refuse = (folder: string) => Promise<void>

let refuse: Refuse = async () => {}

/** Has folders refused that would only be made because something is written into them. */
export const guardFolders = (guard: Refuse): void => void (refuse = guard)

/** A folder above it is missing, as far as the system says. */
const lacksParent = (error: unknown, path: string) => codeOf(error) === 'ENOENT' && dirname(path) !== path

/**
 * Makes a folder with all that are missing above it. Node's own way to do so never ends where the system takes no
 * folders, as under /proc or in the place of a network drive that is gone.
 */
export async function ensureFolder(path: string, mode?: number): Promise<void> {
  const make = () =>
    mkdir(path, mode).catch(async (error) => {
      if (!(await stat(path).catch(() => null))?.isDirectory()) throw error
    })
  await make().catch(async (error) => {
    if (!lacksParent(error, path)) throw error
    await ensureFolderOf(path, mode)
    await make()
  })
}

/** For a file, or another folder, that is about to lie there. */
export async function ensureFolderOf(path: string, mode?: number): Promise<void> {
  const folder = dirname(path)
  if (await pathExists(folder)) return
  await refuse(folder)
  await ensureFolder(folder, mode)
}
