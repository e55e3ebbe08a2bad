import { createReadStream, statSync } from 'node:fs'
import { basename } from 'node:path'
import { Transform } from 'node:stream'
import { createSharedWork } from '@/host/ground'
import { notifyPages } from '@/host/handlers'
import { askPcJson } from './ask'
import type { PcPlace } from './place'

const KEPT_MS = 3 * 60 * 60 * 1000
const TOLD_EVERY_MS = 250

/** The copy that the PC has of a file of this device. */
interface StagedFile {
  id: string
  /** On the PC. */
  path: string
}

interface Staged extends StagedFile {
  local: string
  size: number
  changedAt: number
  at: number
}

const staged = new Map<string, Staged>()

/** A file that was changed since is another one. */
function isSame({ local, size, changedAt }: Staged): boolean {
  const now = statSync(local, { throwIfNoEntry: false })
  return now?.size === size && now.mtimeMs === changedAt
}

/** The PC's copy while it still is what lies here, and is kept there. */
export function stagedCopy(path: string): StagedFile | null {
  const known = staged.get(path)
  return known && Date.now() - known.at < KEPT_MS && isSame(known) ? known : null
}

/** Where the file lies that became this copy; null when it has gone or was changed. */
export function fileOfCopy(id: string): { path: string; isThere: boolean } | null {
  const known = [...staged.values()].find((one) => one.id === id)
  return known ? { path: known.local, isThere: isSame(known) } : null
}

/** Says how far a file is, above all pages. */
function counted(name: string, total: number) {
  let sent = 0
  let last = 0
  return new Transform({
    transform(piece: Uint8Array, _, next) {
      sent += piece.length
      if (sent === total || Date.now() - last > TOLD_EVERY_MS) {
        last = Date.now()
        notifyPages('remote:state', { uploading: { name, sent, total } })
      }
      next(null, piece)
    },
  })
}

async function upload(pc: PcPlace, path: string, signal?: AbortSignal): Promise<StagedFile> {
  const { size, mtimeMs: changedAt } = statSync(path)
  const name = basename(path)
  const query = new URLSearchParams({ name })
  const progress = counted(name, size)
  const file = createReadStream(path)
  file.once('error', (error) => progress.destroy(error))
  try {
    const copy = await askPcJson<StagedFile>(pc, `/files?${query}`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/octet-stream', 'Content-Length': size },
      body: file.pipe(progress),
      signal,
    })
    staged.set(path, { ...copy, local: path, size, changedAt, at: Date.now() })
    return copy
  } finally {
    file.destroy()
    notifyPages('remote:state', { uploading: { name, sent: size, total: size } })
  }
}

const uploads = createSharedWork<StagedFile, never>()

/** Brings a file to the PC, once. */
export async function stageFile(pc: PcPlace, path: string, signal?: AbortSignal): Promise<StagedFile> {
  return stagedCopy(path) ?? uploads(path, (shared) => upload(pc, path, shared.signal), { signal })
}
