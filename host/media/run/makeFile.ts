import { rm, stat } from 'node:fs/promises'
import { extname } from 'node:path'
import { besideFile, createKeyedQueue, fileToReplace, pathExists, replaceFile } from '@/host/ground'
import { type JobOptions, runJob } from './job'

/** Two at once would write into the same half file. */
const writing = createKeyedQueue()
/** Files being made right now, by their final path. */
const making = new Map<string, Promise<void>>()

export async function hasContent(path: string): Promise<boolean> {
  const info = await stat(path).catch(() => null)
  return Boolean(info?.isFile() && info.size > 0)
}

/** The name under which a file is written until it is whole. Keeps the extension, by which FFmpeg writes. */
export function partialPath(path: string): string {
  const extension = extname(path)
  return besideFile(extension ? path.slice(0, -extension.length) : path, `.partial${extension}`)
}

/**
 * Lets `make` write a file that gets its final name once it is whole: a crash, a failure or an empty
 * result leaves whatever stood there before.
 */
export function writeWhole(path: string, make: (partial: string) => Promise<void>): Promise<void> {
  const makeWhole = async (part: string) => {
    await fileToReplace(part)
    await rm(part, { force: true })
    await make(part)
    if (await hasContent(part)) return
    const isThere = await pathExists(part)
    throw new Error(`FFmpeg meldete Erfolg, aber die Datei ${isThere ? 'ist leer' : 'fehlt'}: ${path}`)
  }
  return writing.enqueue(path, () => replaceFile(path, makeWhole, partialPath))
}

/** Has FFmpeg write such a file. */
export const encodeTo = (path: string, args: readonly string[], options?: JobOptions) =>
  writeWhole(path, (partial) => runJob([...args, '-y', partial], options))

/** Like `writeWhole`, for files that many ask for: a second request joins the running one. */
export function makeFile(path: string, make: (partial: string) => Promise<void>): Promise<void> {
  const running = making.get(path)
  // The other may have been cancelled, which is no answer for this one.
  if (running) return running.catch(() => makeFile(path, make))
  const job = writeWhole(path, make).finally(() => making.delete(path))
  making.set(path, job)
  return job
}
