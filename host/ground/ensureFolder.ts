import { mkdir, stat } from 'node:fs/promises'
import { dirname } from 'node:path'
import { codeOf } from './failures'

/** A folder above it is missing, as far as the system says. */
const lacksParent = (error: unknown, path: string) => codeOf(error) === 'ENOENT' && dirname(path) !== path

/**
 * Makes a folder with all that are missing above it. Node's own way to do so never ends where the system takes no
 * folders, as under /proc or in the place of a network drive that is gone.
 */
export async function ensureFolder(path: string, mode?: number): Promise<void> {
  const make = () =>
    mkdir(path, mode).catch(async (error) => {
      const found = await stat(path).catch(() => null)
      if (!found?.isDirectory()) throw error
    })
  await make().catch(async (error) => {
    if (!lacksParent(error, path)) throw error
    await ensureFolder(dirname(path), mode)
    await make()
  })
}
