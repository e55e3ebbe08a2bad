import { mkdir, rm } from 'node:fs/promises'
import { dirname, resolve } from 'node:path'
import type { UnsavedWork } from '@/host/bridge'
import { pathExists, readJsonFile, withFileAlone, writeJsonFile } from '@/host/ground'
import { ownPlace } from './layout'

const pathOf = (projectPath: string) => ownPlace(projectPath, 'timeline/unsaved.json')

/** Kept beside the timeline until that is saved; null when there is nothing unsaved any more. */
export function writeJournal(projectPath: string, journal: UnsavedWork | null): Promise<void> {
  const path = pathOf(projectPath)
  return withFileAlone(path, async () => {
    if (!journal) return rm(path, { force: true })
    // A project that was moved away must find its place free when it comes back.
    if (!(await pathExists(resolve(projectPath)))) return
    await mkdir(dirname(path), { recursive: true })
    await writeJsonFile(path, journal, { writeBackup: false })
  })
}

/** What a process that was killed left; null for nothing, or for what can't be read. */
export async function readJournal(projectPath: string): Promise<UnsavedWork | null> {
  const journal = await readJsonFile<Partial<UnsavedWork>>(pathOf(projectPath)).catch(() => null)
  return Array.isArray(journal?.entries) && Array.isArray(journal.timeline?.tracks)
    ? (journal as UnsavedWork)
    : null
}
