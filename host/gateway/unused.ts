import { readdir, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'

const WEEK_MS = 7 * 24 * 60 * 60 * 1000

/** Removes what nobody has used for a week: no run is taken up later, and a host that was killed left half a file. */
export async function removeUnused(folder: string): Promise<void> {
  for (const name of await readdir(folder).catch(() => [])) {
    const path = join(folder, name)
    const usedAt = (await stat(path).catch(() => null))?.mtimeMs ?? Date.now()
    if (Date.now() - usedAt > WEEK_MS) await rm(path, { force: true })
  }
}
