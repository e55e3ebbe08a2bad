import { readdir, rm, stat, utimes } from 'node:fs/promises'
import { join } from 'node:path'
import { systemFolder } from '@/host/paths'

const DAYS = 7

export const copiesFolder = () => join(systemFolder('userData'), 'upload-copies')

/** The size of a copy that is there, which from now on counts as new; null without one. */
export async function takeCopy(path: string): Promise<number | null> {
  const size = (await stat(path).catch(() => null))?.size
  if (!size) return null
  const now = new Date()
  await utimes(path, now, now).catch(() => {})
  return size
}

/** Removes copies that nobody has used for a week, and what a host that was killed left half-made. */
export async function removeOldCopies(now = Date.now()): Promise<void> {
  const folder = copiesFolder()
  for (const name of await readdir(folder).catch(() => [])) {
    const path = join(folder, name)
    const usedAt = (await stat(path).catch(() => null))?.mtimeMs ?? now
    if (now - usedAt > DAYS * 24 * 60 * 60 * 1000) await rm(path, { force: true })
  }
}
