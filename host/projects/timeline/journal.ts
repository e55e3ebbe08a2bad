import { rm } from 'node:fs/promises'
import { dirname, resolve } from 'node:path'
import type { UnsavedWork } from '@/host/bridge'
import { ensureFolder, pathExists, readJsonFile, withFileAlone, writeFileWithRetry } from '@/host/ground'
import { ownPlace } from '../disk/layout'

const pathOf = (projectPath: string) => ownPlace(projectPath, 'timeline/unsaved.json')

/** How often this process has written each journal: whoever saves knows by it which edits came later. */
const writes = new Map<string, number>()
export const journalWrites = (projectPath: string) => writes.get(resolve(projectPath))

/** Forgets what a save has covered; what was written since `known`, or by a process that was killed, stays. */
export function coverJournal(projectPath: string, known: number | undefined): Promise<void> {
  const path = pathOf(projectPath)
  return withFileAlone(path, async () => {
    if (known !== undefined && journalWrites(projectPath) === known) await rm(path, { force: true })
  })
}

/** `UnsavedWork` as JSON, kept beside the timeline until that is saved; null when there is nothing unsaved any more. */
export function writeJournal(projectPath: string, text: string | null): Promise<void> {
  const path = pathOf(projectPath)
  writes.set(resolve(projectPath), (journalWrites(projectPath) ?? 0) + 1)
  return withFileAlone(path, async () => {
    if (!text) return rm(path, { force: true })
    // A project that was moved away must find its place free when it comes back.
    if (!(await pathExists(resolve(projectPath)))) return
    await ensureFolder(dirname(path))
    await writeFileWithRetry(path, text, undefined, { writeBackup: false })
  })
}

/** What a process that was killed left; null for nothing, or for what can't be read. */
export async function readJournal(projectPath: string): Promise<UnsavedWork | null> {
  const journal = await readJsonFile<Partial<UnsavedWork>>(pathOf(projectPath)).catch(() => null)
  return Array.isArray(journal?.entries) && Array.isArray(journal.timeline?.tracks)
    ? (journal as UnsavedWork)
    : null
}
