import { createKeyedQueue } from '@/common/async'
import {
  applyDetailsPatch,
  mergeEdits,
  newProjectDetails,
  normalizeProjectDetails,
  type ProjectDetails,
  type ProjectDetailsPatch,
  renderProjectDetailsMarkdown,
  withNewLooks,
} from '@/common/details'
import { orThrow } from '@/common/results'

/** A Project Folder as the home page lists it. */
interface DetailsFolder {
  path: string
  name?: string
  kind?: string
}

function bridge() {
  const api = globalThis.desktopApi?.projectAPI?.folders
  if (!api?.readDetails) throw new Error('Projekt-Details gibt es nur in der Desktop-App.')
  return api
}

export async function loadProjectDetails({ path, name, kind }: DetailsFolder): Promise<ProjectDetails> {
  const { details } = orThrow(await bridge().readDetails(path), 'Projekt-Details nicht lesbar')
  return details ? normalizeProjectDetails(details) : newProjectDetails({ title: name, kind })
}

async function saveProjectDetails({ path }: DetailsFolder, details: ProjectDetails): Promise<ProjectDetails> {
  const saved = normalizeProjectDetails({ ...details, updatedAt: new Date().toISOString() })
  const answer = await bridge().writeDetails(path, saved, renderProjectDetailsMarkdown(saved))
  orThrow(answer, 'Projekt-Details nicht gespeichert')
  return saved
}

const changes = createKeyedQueue()

/** Changes of one folder follow one another, so that none is written over by an older state. */
const changeDetails = (folder: DetailsFolder, change: (details: ProjectDetails) => ProjectDetails) =>
  changes.enqueue(folder.path, async () =>
    saveProjectDetails(folder, change(await loadProjectDetails(folder))),
  )

/** Takes a patch, as an episode brings it, into the details of a folder. */
export const updateProjectDetails = (
  folder: DetailsFolder,
  patch: ProjectDetailsPatch,
  about: { episode?: number; replaces?: readonly string[] } = {},
): Promise<ProjectDetails> => changeDetails(folder, (details) => applyDetailsPatch(details, patch, about))

/** Saves what somebody changed since `base`; what an episode wrote meanwhile stays. */
export const saveDetailsEdits = (
  folder: DetailsFolder,
  base: ProjectDetails,
  edited: ProjectDetails,
): Promise<ProjectDetails> =>
  changeDetails(folder, (latest) =>
    mergeEdits(base, withNewLooks(base, normalizeProjectDetails(edited)), latest),
  )

/** Copies pictures into the folder, one after the other; null for one that failed. */
export async function addProjectDetailsImages(
  { path }: DetailsFolder,
  files: readonly { sourcePath: string; name?: string }[],
): Promise<(string | null)[]> {
  const paths: (string | null)[] = []
  for (const { sourcePath, name } of files) {
    const answer = await bridge()
      .addAsset(path, sourcePath, name)
      .catch(() => null)
    paths.push(answer?.success ? answer.relativePath : null)
  }
  return paths
}

export function projectDetailsImageUrl(
  folderPath?: string | null,
  relativePath?: string | null,
): string | null {
  if (!folderPath || !relativePath) return null
  const separator = folderPath.includes('\\') ? '\\' : '/'
  return `local-media://${encodeURIComponent(folderPath + separator + relativePath)}`
}
