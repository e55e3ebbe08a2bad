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
import type { DesktopApi } from '@/host/bridge'

/** A Project Folder as the home page lists it. */
interface DetailsFolder {
  path: string
  name?: string
  kind?: string
}

export type DetailsApi = Pick<
  DesktopApi['projectAPI']['folders'],
  'readDetails' | 'writeDetails' | 'addAsset'
>

interface WithApi {
  api?: DetailsApi
}

const bridge = (): DetailsApi | undefined => globalThis.desktopApi?.projectAPI?.folders

export async function loadProjectDetails(
  folder: DetailsFolder,
  { api = bridge() }: WithApi = {},
): Promise<ProjectDetails> {
  if (!api?.readDetails) throw new Error('Projekt-Details gibt es nur in der Desktop-App.')
  const answer = await api.readDetails(folder.path)
  if (!answer.success) throw new Error(answer.error || 'Projekt-Details nicht lesbar')
  if (!answer.details) return newProjectDetails({ title: folder.name, kind: folder.kind })
  return normalizeProjectDetails(answer.details)
}

async function saveProjectDetails(
  folder: DetailsFolder,
  details: unknown,
  { api = bridge() }: WithApi = {},
): Promise<ProjectDetails> {
  if (!api?.writeDetails) throw new Error('Projekt-Details gibt es nur in der Desktop-App.')
  const saved = normalizeProjectDetails({ ...(details as object), updatedAt: new Date().toISOString() })
  const answer = await api.writeDetails(folder.path, saved, renderProjectDetailsMarkdown(saved))
  if (!answer.success) throw new Error(answer.error || 'Projekt-Details nicht gespeichert')
  return saved
}

const lastChanges = new Map<string, Promise<unknown>>()

/** Changes of one folder follow one another, so that none is written over by an older state. */
function changeDetails(
  folder: DetailsFolder,
  change: (details: ProjectDetails) => ProjectDetails,
  options: WithApi,
): Promise<ProjectDetails> {
  const before = lastChanges.get(folder.path) ?? Promise.resolve()
  const work = before
    .catch(() => {})
    .then(async () => saveProjectDetails(folder, change(await loadProjectDetails(folder, options)), options))
  lastChanges.set(folder.path, work)
  return work
}

/** Takes a patch, as an episode brings it, into the details of a folder. */
export const updateProjectDetails = (
  folder: DetailsFolder,
  patch: ProjectDetailsPatch,
  { episode = null, replaces, ...options }: WithApi & { episode?: number | null; replaces?: string[] } = {},
): Promise<ProjectDetails> =>
  changeDetails(folder, (details) => applyDetailsPatch(details, patch, { episode, replaces }), options)

/** Saves what somebody changed since `base`; what an episode wrote meanwhile stays. */
export const saveDetailsEdits = (
  folder: DetailsFolder,
  base: ProjectDetails,
  edited: ProjectDetails,
  options: WithApi = {},
): Promise<ProjectDetails> =>
  changeDetails(
    folder,
    (latest) => mergeEdits(base, withNewLooks(base, normalizeProjectDetails(edited)), latest),
    options,
  )

/** Copies pictures into the folder, one after the other; null for one that failed. */
export async function addProjectDetailsImages(
  folder: DetailsFolder,
  files: readonly { sourcePath: string; name?: string }[],
  { api = bridge() }: WithApi = {},
): Promise<(string | null)[]> {
  const copy = async ({ sourcePath, name }: (typeof files)[number]) => {
    const answer = await api?.addAsset(folder.path, sourcePath, name)
    return answer?.success ? answer.relativePath : null
  }
  const paths: (string | null)[] = []
  for (const file of files) paths.push(await copy(file).catch(() => null))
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
