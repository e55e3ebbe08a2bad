import { readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { ensureFolder, writeFileWithRetry } from '@/host/ground'
import { isIdentifier, pendingFolder } from './place'

const PART = /^(?:plan|reference|target(?:-\d+)?)$/

function fileOf(userData: string, runId: unknown, part: unknown = 'style'): string {
  const folder = pendingFolder(userData, runId)
  if (part === 'style') return join(folder, 'style_pack.json')
  if (typeof part !== 'string' || !PART.test(part)) throw new Error(`unknown part: ${part}`)
  return join(folder, `${part}.json`)
}

/** Keeps what a finished run made until its user saves it or deletes the chat: the service sweeps its runs. */
export async function savePending(
  userData: string,
  runId: unknown,
  text: unknown,
  part?: unknown,
): Promise<void> {
  const file = fileOf(userData, runId, part)
  await ensureFolder(pendingFolder(userData, runId))
  await writeFileWithRetry(file, String(text ?? ''), undefined, { writeBackup: false })
}

export async function readPending(userData: string, runId: unknown, part?: unknown): Promise<string | null> {
  return isIdentifier(runId) ? readFile(fileOf(userData, runId, part), 'utf8').catch(() => null) : null
}

/** One part of the runs, or all that was kept of them. */
export async function deletePending(userData: string, runIds: unknown, part?: unknown): Promise<void> {
  for (const runId of Array.isArray(runIds) ? runIds : runIds ? [runIds] : []) {
    const gone = part === undefined ? pendingFolder(userData, runId) : fileOf(userData, runId, part)
    await rm(gone, { recursive: true, force: true })
  }
}
