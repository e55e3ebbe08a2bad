import { mkdir, rename, rm, stat } from 'node:fs/promises'
import { dirname, extname } from 'node:path'
import { pathExists } from '@/host/ground'

/** Files being made right now, by their final path. */
const making = new Map<string, Promise<void>>()

/** Whether a file is there and holds anything. */
export async function hasContent(path: string): Promise<boolean> {
  const info = await stat(path).catch(() => null)
  return Boolean(info?.isFile() && info.size > 0)
}

/** The name under which a file is written until it is whole. Keeps the extension, by which FFmpeg writes. */
export function partialPath(path: string): string {
  const extension = extname(path)
  return `${extension ? path.slice(0, -extension.length) : path}.partial${extension}`
}

/**
 * Lets `make` write a file that gets its final name once it is whole: a crash, a failure or an empty
 * result leaves whatever stood there before.
 */
export async function writeWhole(path: string, make: (partial: string) => Promise<void>): Promise<void> {
  const partial = partialPath(path)
  await mkdir(dirname(path), { recursive: true })
  await rm(partial, { force: true })
  try {
    await make(partial)
    if (!(await hasContent(partial))) {
      const isThere = await pathExists(partial)
      throw new Error(`FFmpeg meldete Erfolg, aber die Datei ${isThere ? 'ist leer' : 'fehlt'}: ${path}`)
    }
    await rename(partial, path)
  } catch (error) {
    await rm(partial, { force: true }).catch(() => {})
    throw error
  }
}

/** Like `writeWhole`, for files that many ask for: a second request joins the running one. */
export function makeFile(path: string, make: (partial: string) => Promise<void>): Promise<void> {
  const running = making.get(path)
  if (running) return running
  const job = writeWhole(path, make).finally(() => making.delete(path))
  making.set(path, job)
  return job
}
