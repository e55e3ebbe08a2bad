import { readdir, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { ensureFolder, readJsonFile, writeJsonFile } from '@/host/ground'
import { systemFolder } from '@/host/paths'

const DAYS = 7

const folder = () => join(systemFolder('userData'), 'pro-runs')

function fileOf(key: string): string {
  if (!/^[0-9a-f]{16}$/.test(key)) throw new Error(`No key of a run: ${key}`)
  return join(folder(), `${key}.json`)
}

/** Where a run stood; null for one that nobody knows. */
export const readCheckpoint = (key: string): Promise<unknown> =>
  readJsonFile<unknown>(fileOf(key)).catch(() => null)

export async function writeCheckpoint(key: string, record: unknown): Promise<void> {
  const file = fileOf(key)
  await ensureFolder(folder())
  await writeJsonFile(file, record)
}

/** Nobody takes up a run again after a week. */
export async function removeOldCheckpoints(now = Date.now()): Promise<void> {
  for (const name of await readdir(folder()).catch(() => [])) {
    const path = join(folder(), name)
    const savedAt = (await stat(path).catch(() => null))?.mtimeMs ?? now
    if (now - savedAt > DAYS * 24 * 60 * 60 * 1000) await rm(path, { force: true })
  }
}
