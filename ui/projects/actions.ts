/*
 * Changes the project list on the home page and keeps the disk, the companions and the tombstones
 * in step with it. Projects with a path go through the desktop API or the rename module first, and
 * the list follows once that has worked; projects without a path change in the list alone.
 */
import { createGate, untilAborted } from '@/common/async'
import { asFolderName, takenNames, uniqueProjectName } from '@/common/names'
import { globalToast } from '@/ui/shell/toast'
import { whileAtWork } from './atWork'
import { projectCompanions } from './companions'
import { deleteProjects } from './deletion'
import { type HomeProjectEntry, newEntry } from './entries'
import { changeProjects, loadProjects, projectList } from './list'
import { type RenameAnswer, renameProject } from './names/rename'
import { unentomb } from './tombstones'

export const getById = (id: string): HomeProjectEntry | null =>
  projectList.get().projects.find((entry) => entry.id === id) ?? null

/** Enters a project at the head of the list, also one that was deleted before. */
export function create(record: Partial<HomeProjectEntry>): string {
  // Given fields win over the defaults, so an undone deletion keeps its id and its dates.
  const entry = newEntry(record)
  // The tombstone has to go, or the project would still count as deleted.
  unentomb(entry)
  if (entry.path) for (const companion of projectCompanions()) companion.onCreated?.(entry)
  // Filtering by id first means an entry that is already listed moves to the head instead of
  // standing there twice.
  changeProjects((projects) => [entry, ...projects.filter(({ id }) => id !== entry.id)])
  return entry.id
}

export function update(id: string, fields: Partial<HomeProjectEntry>): void {
  changeProjects((projects) =>
    projects.map((entry) => (entry.id === id ? { ...entry, ...fields, modifiedAt: Date.now() } : entry)),
  )
}

export async function rename(id: string, name: string): Promise<RenameAnswer> {
  const projectPath = getById(id)?.path
  if (projectPath) {
    const answer = await renameProject({ projectPath, name, projectId: id })
    if (answer.success) return answer
    // A name that the disk refused must not stand in the list.
    if (answer.error) return answer
  }
  // Reached without a path, or when renameProject fails without giving an error: then the name
  // changes in the list alone.
  update(id, { name })
  return { success: true, name }
}

export function remove(ids: readonly string[]) {
  const gone = new Set(ids)
  // Taken before the list shrinks, since undo enters these same entries again. Ids that are not
  // listed still reach deleteProjects through its second argument.
  const entries = projectList.get().projects.filter(({ id }) => gone.has(id))
  const deletion = deleteProjects(entries, ids)
  changeProjects((projects) => projects.filter(({ id }) => !gone.has(id)))
  return {
    ...deletion,
    undo() {
      deletion.undo()
      for (const entry of entries) create(entry)
    },
  }
}

/**
 * Copies share one gate, and the name is chosen inside it, from the list as it stands when the
 * turn comes.
 */
const inTurn = createGate()

/** The copy gets a folder and media of its own, and a name beside earlier ones; answers its id. */
export function duplicate(
  id: string,
  watching: { onProgress?: (percent: number) => void; signal?: AbortSignal } = {},
): Promise<string> {
  const copied = inTurn(async () => {
    const entry = getById(id)
    if (!entry) throw new Error('Das Projekt gibt es nicht mehr.')
    const name = uniqueProjectName(`${entry.name} (Kopie)`, takenNames(projectList.get()))
    // Without a folder there is nothing to copy on disk. newEntry drops the undefined id and
    // generates a fresh one.
    if (!entry.path) return create({ ...entry, id: undefined, name })
    // The name becomes a folder's.
    const folderName = asFolderName(name)
    const api = globalThis.desktopApi?.projectAPI
    if (!api) throw new Error('Kopieren geht nur in der Desktop-App.')
    const source = { projectPath: entry.path, name: folderName }
    const answer = await whileAtWork(entry.path, () => api.duplicate(source, watching))
    // The folder may have needed a different spelling; the project itself still gets the full
    // name.
    if (folderName !== name) await api.setName(answer.projectPath, name)
    await loadProjects()
    return answer.projectId
  })
  return untilAborted(copied, watching.signal)
}

export async function setThumbnail(id: string, dataUrl: string): Promise<boolean> {
  const entry = getById(id)
  if (!entry) return false
  const api = globalThis.desktopApi?.projectAPI
  // Null means there was nothing to write to, and the picture is kept in the list alone.
  const answer = entry.path && api ? await api.setThumbnail(entry.path, dataUrl) : null
  if (answer && !answer.success) {
    globalToast.error(`Fehler beim Speichern des Thumbnails: ${answer.error}`)
    return false
  }
  update(id, { thumbnail: dataUrl })
  globalToast.success('Thumbnail gespeichert')
  return true
}
