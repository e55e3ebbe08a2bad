import { lstat, readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { succeeds } from '@/common/async'
import { findFreeName } from '@/common/names'

/** Also by a link to a disk that is away, or asleep. */
const isTaken = (path: string) => succeeds(lstat(path))

/** Where a folder of this name is or would be: umlauts are written in two ways that nobody can tell apart. */
export async function placeNamed(parent: string, name: string): Promise<string> {
  const path = join(parent, name)
  if (await isTaken(path)) return path
  const wanted = name.normalize('NFC')
  const names = await readdir(parent).catch(() => [])
  return join(parent, names.find((other) => other.normalize('NFC') === wanted) ?? name)
}

/** A name that nothing has in a folder, such as the user's footage. */
export const freeNameIn = (folder: string, name: string) =>
  findFreeName(name, async (free) => isTaken(await placeNamed(folder, free)))
