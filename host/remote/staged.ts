import { readFileSync, statSync } from 'node:fs'
import { basename, join } from 'node:path'
import { Transform } from 'node:stream'
import { attempt } from '@/common/basics'
import { createSharedWork, messageOf, openFile, writeJsonFile } from '@/host/ground'
import { notifyPages } from '@/host/handlers'
import { systemFolder } from '@/host/paths'
import { askPcJson } from './ask'
import { connectedPc, type PcPlace } from './place'

const KEPT_MS = 3 * 60 * 60 * 1000
/** No run takes longer. */
const NAMED_MS = 7 * 24 * 60 * 60 * 1000
const TOLD_EVERY_MS = 250

interface StagedFile {
  id: string
  /** On the PC. */
  path: string
}

interface Staged extends StagedFile {
  /** Which PC has it. */
  at: string
  local: string
  size: number
  changedAt: number
  sentAt: number
}

/** Known after a restart, too: a project that comes back names the copies. */
const listFile = () => join(systemFolder('userData'), 'pc-copies.json')

let known: Map<string, Staged> | undefined

function staged(): Map<string, Staged> {
  known ??= new Map(readList().map((copy) => [copy.local, copy]))
  return known
}

function readList(): Staged[] {
  const list: unknown = attempt(() => JSON.parse(readFileSync(listFile(), 'utf8')))
  return Array.isArray(list) ? list.filter((copy) => Date.now() - copy?.sentAt < NAMED_MS) : []
}

async function note(copy: Staged) {
  staged().set(copy.local, copy)
  await writeJsonFile(listFile(), [...staged().values()], { writeBackup: false }).catch((error) =>
    console.warn('[Remote] copies not noted:', messageOf(error)),
  )
}

/** A file that was changed since is another one. */
function isSame({ local, size, changedAt }: Staged): boolean {
  const now = statSync(local, { throwIfNoEntry: false })
  return now?.size === size && now.mtimeMs === changedAt
}

/** The PC's copy while it still is what lies here, and is kept there. */
export function stagedCopy(path: string): StagedFile | null {
  const copy = staged().get(path)
  return copy && copy.at === connectedPc()?.base && Date.now() - copy.sentAt < KEPT_MS && isSame(copy)
    ? copy
    : null
}

/** Where the file lies that became this copy; null when it has gone or was changed. */
export function fileOfCopy(id: string): { path: string; isThere: boolean } | null {
  const copy = [...staged().values()].find((one) => one.id === id)
  return copy ? { path: copy.local, isThere: isSame(copy) } : null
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
  const file = (await openFile(path)).createReadStream()
  file.once('error', (error) => progress.destroy(error))
  try {
    const copy = await askPcJson<StagedFile>(pc, `/files?${query}`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/octet-stream', 'Content-Length': size },
      body: file.pipe(progress),
      signal,
    })
    await note({ ...copy, local: path, size, changedAt, at: pc.base, sentAt: Date.now() })
    return copy
  } finally {
    file.destroy()
    notifyPages('remote:state', { uploading: { name, sent: size, total: size } })
  }
}

const uploads = createSharedWork<StagedFile, never>()

export const stageFile = async (pc: PcPlace, path: string, signal?: AbortSignal): Promise<StagedFile> =>
  stagedCopy(path) ?? uploads(path, (shared) => upload(pc, path, shared.signal), { signal })
