import { randomUUID } from 'node:crypto'
import { rm, stat } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { groupedBy } from '@/common/basics'
import type { ProjectListEntry, ProjectManifest } from '@/common/project'
import { messageOf } from '@/host/ground'
import { ORIGIN_SIDECAR } from '../disk/layout'
import { checkLock } from '../disk/lock'
import { changeManifest } from './manifestFile'

/** The original comes first: whoever has a project open knows it by its id, else the older folder counts. */
async function byAge(entries: ProjectListEntry[]): Promise<ProjectListEntry[]> {
  const ranked = await Promise.all(
    entries.map(async (entry) => {
      const { exists: isOpen } = await checkLock(entry.path)
      return { entry, isOpen, madeAt: (await stat(entry.path)).birthtimeMs }
    }),
  )
  ranked.sort((a, b) => Number(b.isOpen) - Number(a.isOpen) || a.madeAt - b.madeAt)
  return ranked.map(({ entry }) => entry)
}

/** Makes a project of its own out of one that has the identity of another. */
export async function separate(path: string, sharedId: string, name?: string): Promise<ProjectManifest> {
  await rm(join(path, ORIGIN_SIDECAR), { force: true })
  return changeManifest(path, ({ duz_origin: _, ...own }) =>
    // Whoever else lists the projects right now may have done it.
    own.project_id === sharedId
      ? { copied_from: sharedId, ...own, project_id: randomUUID(), name: name ?? own.name }
      : undefined,
  )
}

/**
 * A project folder that was copied by hand brings the identity of its original along. It gets one of its own, and the
 * name that the user gave it there: deleting either one would delete both otherwise, or the wrong one.
 */
export async function separateCopies(entries: ProjectListEntry[]): Promise<ProjectListEntry[]> {
  const separated = new Map<ProjectListEntry, ProjectListEntry>()
  for (const same of groupedBy(entries, ({ id }) => id).values()) {
    if (same.length === 1) continue
    const [original, ...copies] = await byAge(same)
    for (const entry of copies) {
      const folder = basename(entry.path)
      const name = folder === basename(original!.path) ? entry.name : folder
      const { project_id: id } = await separate(entry.path, entry.id, name).catch((error) => {
        console.warn(`[ProjectManager] ${entry.path} shares the id of another project:`, messageOf(error))
        // On a write-protected disk it keeps that, and is told apart in the list alone.
        return { project_id: `${entry.id}-${folder}` }
      })
      separated.set(entry, { ...entry, id, project_id: id, name, duzOrigin: null, aiOrigin: false })
    }
  }
  return entries.map((entry) => separated.get(entry) ?? entry)
}
