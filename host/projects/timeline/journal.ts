import { createHash } from 'node:crypto'
import { rm } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import type { UnsavedWork } from '@/host/bridge'
import {
  ensureFolder,
  messageOf,
  pathExists,
  readJsonFile,
  withFileAlone,
  writeFileWithRetry,
} from '@/host/ground'
import { systemFolder } from '@/host/paths'
import { ownPlace } from '../disk/layout'
import { withOwnCopies } from './relocate'

const pathOf = (projectPath: string) => ownPlace(projectPath, 'timeline/unsaved.json')

/** For when the project's own disk takes nothing any more. What lies here is newer than what lies there. */
const secondPathOf = (projectPath: string) => {
  const name = createHash('sha256').update(resolve(projectPath)).digest('hex').slice(0, 24)
  return join(systemFolder('userData'), 'unsaved', `${name}.json`)
}

/** How often this process has written each journal: whoever saves knows by it which edits came later. */
const writes = new Map<string, number>()
export const journalWrites = (projectPath: string) => writes.get(resolve(projectPath))

const remove = async (projectPath: string) => {
  await rm(secondPathOf(projectPath), { force: true })
  await rm(pathOf(projectPath), { force: true })
}

/** Forgets what a save has covered; what was written since `known`, or by a process that was killed, stays. */
export function coverJournal(projectPath: string, known: number | undefined): Promise<void> {
  return withFileAlone(pathOf(projectPath), async () => {
    if (known !== undefined && journalWrites(projectPath) === known) await remove(projectPath)
  })
}

/** For a new project: what lies there is of one that had this place before. */
export const forgetFormerWork = (projectPath: string) => rm(secondPathOf(projectPath), { force: true })

async function write(path: string, text: string) {
  await ensureFolder(dirname(path))
  await writeFileWithRetry(path, text, undefined, { writeBackup: false })
}

/** `UnsavedWork` as JSON, kept beside the timeline until that is saved; null when there is nothing unsaved any more. */
export function writeJournal(projectPath: string, text: string | null): Promise<void> {
  const path = pathOf(projectPath)
  writes.set(resolve(projectPath), (journalWrites(projectPath) ?? 0) + 1)
  return withFileAlone(path, async () => {
    if (!text) return remove(projectPath)
    // A project that was moved away must find its place free when it comes back.
    const isKept =
      (await pathExists(resolve(projectPath))) &&
      (await write(path, text).then(
        () => true,
        (error) => console.warn('[Journal] kept in the second place:', messageOf(error)),
      ))
    if (isKept) await rm(secondPathOf(projectPath), { force: true })
    else await write(secondPathOf(projectPath), text)
  })
}

const read = (path: string) => readJsonFile<Partial<UnsavedWork>>(path).catch(() => null)

/** What a process that was killed left; null for nothing, or for what can't be read. */
export async function readJournal(projectPath: string): Promise<UnsavedWork | null> {
  for (const path of [secondPathOf(projectPath), pathOf(projectPath)]) {
    const journal = await read(path)
    if (Array.isArray(journal?.entries) && Array.isArray(journal.timeline?.tracks))
      return withOwnCopies(journal as UnsavedWork, resolve(projectPath))
  }
  return null
}
