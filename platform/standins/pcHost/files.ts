/*
 * Stores what devices upload below one folder and decides which paths they may use. An upload gets
 * a random folder of its own and is remembered by id; absolute paths found in answers go into a
 * set that both later checks consult. These records live in memory and are not read back from
 * disk.
 */
import { createWriteStream, mkdirSync, statSync } from 'node:fs'
import type { IncomingMessage } from 'node:http'
import { basename, isAbsolute, join, resolve, sep } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { filePathOf } from '@/common/media'

export interface KeptFile {
  id: string
  name: string
  path: string
}

/**
 * The added separator keeps `/a/files2` from counting as under `/a/files`; the folder itself
 * doesn't count either.
 */
const isUnder = (path: string, folder: string) => resolve(path).startsWith(resolve(folder) + sep)

/** What devices sent, and what was made for them. */
export function createFiles(folder: string) {
  const kept = new Map<string, KeptFile>()
  const made = new Set<string>()

  return {
    get: (id: unknown) => kept.get(String(id)) ?? null,
    all: () => [...kept.values()],
    async keep(request: IncomingMessage, name: string): Promise<KeptFile> {
      const id = crypto.randomUUID()
      mkdirSync(join(folder, id), { recursive: true })
      const file = { id, name: basename(name) || 'file', path: join(folder, id, basename(name) || 'file') }
      // The file is noted after it is written whole; a broken upload rejects here and its id stays
      // unknown.
      await pipeline(request, createWriteStream(file.path))
      kept.set(id, file)
      return file
    },
    /** Notes the paths in an answer: their files may be fetched. */
    offer(value: unknown): void {
      if (typeof value === 'string') {
        const path = filePathOf(value)
        if (isAbsolute(path)) made.add(resolve(path))
      } else if (typeof value === 'object' && value !== null && !(value instanceof Uint8Array))
        for (const entry of Object.values(value)) this.offer(entry)
    },
    isOffered: (path: string) =>
      made.has(resolve(path)) && statSync(path, { throwIfNoEntry: false })?.isFile() === true,
    /** A device may name only what it sent or was given. */
    namesForeignPath(value: unknown): boolean {
      if (typeof value === 'string')
        return isAbsolute(value) && !isUnder(value, folder) && !made.has(resolve(value))
      // Lists and objects are searched at any depth; numbers, null and bytes hold no path.
      if (typeof value !== 'object' || value === null || value instanceof Uint8Array) return false
      return Object.values(value).some((entry) => this.namesForeignPath(entry))
    },
  }
}

export type PcFiles = ReturnType<typeof createFiles>
