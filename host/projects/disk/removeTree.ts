import fs, { chmod, lstat, readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'

/** Phones and some network drives know no modes: nothing is asked of them that is so already. */
async function allow(path: string, rights: number) {
  const { mode } = await stat(path)
  if ((mode & rights) !== rights) await chmod(path, mode | rights)
}

/** What was copied from a write-protected disk could not be changed either. */
export async function makeWritable(folder: string): Promise<void> {
  await allow(folder, 0o700)
  for (const entry of await readdir(folder, { withFileTypes: true })) {
    const path = join(folder, entry.name)
    if (entry.isDirectory()) await makeWritable(path)
    else if (entry.isFile()) await allow(path, 0o600)
  }
}

/** Cloud clients and encoders leave read-only files, which Windows refuses to delete. */
async function clearReadOnlyRecursive(folder: string): Promise<void> {
  const self = await lstat(folder).catch(() => null)
  // Behind a link lie files that are not part of the folder.
  if (!self?.isDirectory()) return
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => [])
  await Promise.all(
    entries.map(async (entry) => {
      if (entry.isSymbolicLink()) return
      const path = join(folder, entry.name)
      await chmod(path, entry.isDirectory() ? 0o777 : 0o666).catch(() => {})
      if (entry.isDirectory()) await clearReadOnlyRecursive(path)
    }),
  )
}

/** Removes a folder with everything in it, trying again while other programs hold its files. */
export async function removeTree(path: string, retries: number, delayMs: number): Promise<void> {
  await clearReadOnlyRecursive(path)
  await fs.rm(path, { recursive: true, force: true, maxRetries: retries, retryDelay: delayMs })
}
