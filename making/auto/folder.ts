import { withSlashes } from '@/common/media'
import type { AutoBrief } from './brief'
import type { AutoVideoManifest } from './records'

type Folder = AutoBrief['projectFolder']

/**
 * An order with the folder and series that it belongs to. What was chosen in the form is that of one film, the next one
 * without a `request`: other films go by their words, and belong to the folder around their project.
 */
export function inPlace(order: AutoBrief, around: Folder, request?: string): AutoBrief {
  const { fields: set = [], request: chosenFor = request } = order.chosen ?? {}
  const fields = chosenFor === request ? set : []
  return {
    ...order,
    projectFolder: fields.includes('projectFolder') ? order.projectFolder : around,
    seriesId: fields.includes('seriesId') ? order.seriesId : null,
    chosen: { fields },
  }
}

export function folderAround(
  projectPath: string | null | undefined,
  folders: readonly (Omit<NonNullable<Folder>, 'kind'> & { kind?: string })[],
): Folder {
  const place = withSlashes(projectPath ?? '')
  const found = folders.find(({ path }) => place.startsWith(`${withSlashes(path)}/`))
  return found ? { id: found.id, name: found.name, path: found.path, kind: found.kind ?? 'series' } : null
}

/** Null where nobody can say. */
export const listedFolders = async () => {
  const listing = await globalThis.desktopApi?.projectAPI?.folders?.list().catch(() => null)
  return listing?.success ? listing.folders : null
}

export const folderOfProject = async (projectPath?: string | null): Promise<Folder> =>
  projectPath ? folderAround(projectPath, (await listedFolders()) ?? []) : null

/** A folder that was chosen for films, as it lies now: it may have been renamed since, and is forgotten once it is gone. */
export async function currentFolder(folder: Folder): Promise<Folder> {
  if (!folder) return null
  const folders = await listedFolders()
  if (!folders) return folder
  const now = folders.find(({ id }) => id === folder.id) ?? folders.find(({ path }) => path === folder.path)
  return now ? { id: now.id, name: now.name, path: now.path, kind: now.kind ?? folder.kind } : null
}

/** A run that goes on writes into its folder, wherever that lies by now. */
export const inItsFolder = async (run: AutoVideoManifest): Promise<AutoVideoManifest> => ({
  ...run,
  brief: { ...run.brief, projectFolder: await currentFolder(run.brief.projectFolder) },
})
