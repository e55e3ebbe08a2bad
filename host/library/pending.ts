import { readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { ensureFolder, writeFileWithRetry } from '@/host/ground'
import { isIdentifier, pendingFolder } from './place'

const FILE = 'style_pack.json'

/** Keeps what a finished run made until its user saves it or deletes the chat: the service sweeps its runs. */
export async function savePending(userData: string, runId: unknown, text: unknown): Promise<void> {
  const folder = pendingFolder(userData, runId)
  await ensureFolder(folder)
  await writeFileWithRetry(join(folder, FILE), String(text ?? ''), undefined, { writeBackup: false })
}

export async function readPending(userData: string, runId: unknown): Promise<string | null> {
  return isIdentifier(runId)
    ? readFile(join(pendingFolder(userData, runId), FILE), 'utf8').catch(() => null)
    : null
}

export async function deletePending(userData: string, runIds: unknown): Promise<void> {
  for (const runId of Array.isArray(runIds) ? runIds : runIds ? [runIds] : [])
    await rm(pendingFolder(userData, runId), { recursive: true, force: true })
}
