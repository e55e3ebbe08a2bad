import { createHash } from 'node:crypto'
import { rm } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import { succeeds } from '@/common/async'
import type { UnsavedWork } from '@/host/bridge'
import {
  ensureFolder,
  expectFile,
  messageOf,
  pathExists,
  readJsonFile,
  withFileAlone,
  writeFileWithRetry,
} from '@/host/ground'
import { systemFolder } from '@/host/paths'
import { ownPlace } from '../disk/layout'
import { isHeldByOther } from '../disk/lock'
import { readManifest } from '../manifest/manifestFile'
import { relocate } from './relocate'

const JOURNAL = 'timeline/unsaved.json'
const pathOf = (projectPath: string) => ownPlace(projectPath, JOURNAL)

const alone = <T>(path: string, work: () => Promise<T>) => withFileAlone(join(path, JOURNAL), work)

/** The ids of projects by their places, for when their disks are gone. */
const ids = new Map<string, string>()

/**
 * For when the project's own disk takes nothing any more. What lies here is newer than what lies there, and is found
 * by the project's id: a disk that was pulled out may come back under another name.
 */
async function secondPathOf(projectPath: string): Promise<string> {
  const place = resolve(projectPath)
  const manifest = await readManifest(place).catch(() => null)
  if (manifest) ids.set(place, manifest.project_id)
  const name = createHash('sha256')
    .update(ids.get(place) ?? place)
    .digest('hex')
  return join(systemFolder('userData'), 'unsaved', `${name.slice(0, 24)}.json`)
}

/** How often this process has written each journal: whoever saves knows by it which edits came later. */
const writes = new Map<string, number>()
export const journalWrites = (projectPath: string) => writes.get(resolve(projectPath))

/** Each project's timeline as this process has read it first, or written it last, and when that was saved. */
export const known = new Map<string, { sign: string; savedAt: string }>()

const remove = async (projectPath: string) => {
  await rm(await secondPathOf(projectPath), { force: true })
  await rm(await pathOf(projectPath), { force: true })
}

/** Forgets what a save has covered; what was written since `known`, or by a process that was killed, stays. */
export const coverJournal = (projectPath: string, known: number | undefined): Promise<void> =>
  alone(projectPath, async () => {
    if (known !== undefined && journalWrites(projectPath) === known) await remove(projectPath)
  })

async function write(path: string, text: string): Promise<void> {
  await ensureFolder(dirname(path))
  await writeFileWithRetry(path, text, undefined, { writeBackup: false })
}

/** `UnsavedWork` as JSON, kept beside the timeline until that is saved; null when there is nothing unsaved any more. */
export function writeJournal(projectPath: string, text: string | null): Promise<void> {
  const count = (journalWrites(projectPath) ?? 0) + 1
  writes.set(resolve(projectPath), count)
  return alone(projectPath, async () => {
    // A slow disk is busy long enough with the newest.
    if (journalWrites(projectPath) !== count) return
    // After this computer slept, another one may work on it, with a journal there.
    const isOthers = await isHeldByOther(projectPath)
    if (!text) return isOthers ? rm(await secondPathOf(projectPath), { force: true }) : remove(projectPath)
    // Others may save the project before this work comes back.
    const basedOn = JSON.stringify(known.get(resolve(projectPath))?.savedAt ?? null)
    const journal = `{"basedOn":${basedOn},${text.slice(1)}`
    // A project that was moved away must find its place free when it comes back.
    const isKept =
      !isOthers &&
      (await pathExists(resolve(projectPath))) &&
      (await pathOf(projectPath)
        .then((path) => write(path, journal))
        .then(
          () => true,
          (error) => console.warn('[Journal] kept in the second place:', messageOf(error)),
        ))
    if (isKept) await rm(await secondPathOf(projectPath), { force: true })
    else await write(await secondPathOf(projectPath), journal)
  })
}

/** Waits for what is on its way to the disk. */
export const journalWritten = (projectPath: string) => alone(projectPath, async () => {})

interface Journal extends UnsavedWork {
  basedOn?: string | null
}

/** What a process that was killed left; null for nothing, or while another one works on it. */
export async function readJournal(projectPath: string): Promise<Journal | null> {
  if (await isHeldByOther(projectPath)) return null
  for (const path of [await secondPathOf(projectPath), await pathOf(projectPath)]) {
    // What is there and can't be read must not count as nothing.
    const journal = (await succeeds(expectFile(path))) && (await readJsonFile<Partial<Journal>>(path))
    if (journal && Array.isArray(journal.entries) && Array.isArray(journal.timeline?.tracks))
      return relocate(journal as Journal, resolve(projectPath))
  }
  return null
}
