import type { AutoBrief } from './brief'
import type { AutoVideoManifest } from './records'

type Folder = AutoBrief['projectFolder']

/** A folder that was chosen for films, as it lies now: it may have been renamed since, and is forgotten once it is gone. */
export async function currentFolder(folder: Folder): Promise<Folder> {
  if (!folder) return null
  const listing = await globalThis.desktopApi?.projectAPI?.folders?.list().catch(() => null)
  if (!listing?.success) return folder
  const { folders } = listing
  const now = folders.find(({ path }) => path === folder.path) ?? folders.find(({ id }) => id === folder.id)
  return now ? { id: now.id, name: now.name, path: now.path, kind: now.kind ?? folder.kind } : null
}

/** A run that goes on writes into its folder, wherever that lies by now. */
export const inItsFolder = async (run: AutoVideoManifest): Promise<AutoVideoManifest> => ({
  ...run,
  brief: { ...run.brief, projectFolder: await currentFolder(run.brief.projectFolder) },
})
