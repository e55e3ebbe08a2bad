import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/** Tells apart what is made within the same millisecond. */
const stamp = () => `${Date.now()}-${Math.random().toString(36).slice(2, 8).padEnd(6, '0')}`

export const tempPath = (kind: string, extension: string) =>
  join(tmpdir(), `zq-${kind}-${stamp()}${extension}`)

/** A folder that is there while `work` runs. */
export async function inTempFolder<T>(kind: string, work: (folder: string) => Promise<T>): Promise<T> {
  const folder = await mkdtemp(join(tmpdir(), `zq-${kind}-`))
  try {
    return await work(folder)
  } finally {
    await rm(folder, { recursive: true, force: true }).catch(() => {})
  }
}
