import { mkdir, rename, rm, stat } from 'node:fs/promises'
import { dirname, extname } from 'node:path'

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
 * Lets `make` write a file that others trust once it has its final name: a crash, a failure or an
 * empty result never leaves it there. A second request for the same file joins the first.
 */
export function makeFile(path: string, make: (partial: string) => Promise<void>): Promise<void> {
  const running = making.get(path)
  if (running) return running
  const job = write(path, make).finally(() => making.delete(path))
  making.set(path, job)
  return job
}

async function write(path: string, make: (partial: string) => Promise<void>) {
  const partial = partialPath(path)
  await mkdir(dirname(path), { recursive: true })
  await rm(partial, { force: true })
  try {
    await make(partial)
    if (!(await hasContent(partial))) throw new Error('FFmpeg wrote nothing')
    await rename(partial, path)
  } catch (error) {
    await rm(partial, { force: true }).catch(() => {})
    throw error
  }
}
