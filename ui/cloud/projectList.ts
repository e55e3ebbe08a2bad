import { formatBytes, messageOf } from '@/common/basics'
import { formatDurationLabel } from '@/common/project'
import {
  changeProjects,
  type HomeProjectEntry,
  isRemovalPending,
  isTombstoned,
  onProjectReturned,
  onProjectsLoaded,
  onRemoval,
  projectList,
  setCloudCopy,
  visibleEntries,
} from '@/ui/projects'
import { authService } from '@/ui/shell/account'
import { globalToast } from '@/ui/shell/toast'
import { type CloudProjectSummary, cloudApi } from './cloudApi'
import { NOT_AUTHENTICATED } from './inWords'
import { isNewerThere } from './revisions'
import { forgetUploaded } from './uploaded'

const toEntry = (project: CloudProjectSummary): HomeProjectEntry => ({
  ...project.facts,
  id: project.projectId,
  name: project.projectName,
  projectType: project.facts?.projectType ?? 'video',
  thumbnail: project.thumbnailUrl || 'placeholder',
  path: null,
  cloudOnly: true,
  cloudSynced: true,
  cloudUpdatedAt: project.updatedAt,
  createdAt: project.updatedAt,
  modifiedAt: project.updatedAt,
  duration: project.facts?.durationSeconds ? formatDurationLabel(project.facts.durationSeconds) : undefined,
  size: project.totalSize ? formatBytes(project.totalSize) : undefined,
  favorited: false,
})

/** Marks what the cloud has too, and puts what only the cloud has in front. */
export function mergeCloudProjects(
  entries: readonly HomeProjectEntry[],
  cloud: readonly HomeProjectEntry[],
): HomeProjectEntry[] {
  const byId = new Map(cloud.map((entry) => [entry.id, entry]))
  const local = new Set(entries.filter(({ cloudOnly }) => !cloudOnly).map(({ id }) => id))
  const marked = entries
    .filter(({ id }) => local.has(id))
    .map((entry) => {
      const { cloudUpdatedAt } = byId.get(entry.id) ?? {}
      if (cloudUpdatedAt) return { ...entry, cloudSynced: true, cloudUpdatedAt }
      // Another computer has deleted it there, or somebody else is signed in.
      return entry.cloudSynced ? { ...entry, cloudSynced: false, cloudUpdatedAt: undefined } : entry
    })
  return [...cloud.filter(({ id }) => !local.has(id)), ...marked]
}

let toldFailure = ''

/** Projects that only the cloud has would be missing without a word. */
function tellFailure(error: string) {
  if (error !== toldFailure)
    globalToast.warning(`Projekte aus der Cloud lassen sich gerade nicht zeigen. ${error}`)
  toldFailure = error
}

async function mergeCloud(): Promise<void> {
  const answer = await cloudApi.listProjects()
  if (!answer.success) {
    // A spent budget has its own words, and without a sign-in nobody expects any.
    if (!answer.code && answer.error !== NOT_AUTHENTICATED) tellFailure(answer.error)
    return
  }
  toldFailure = ''
  const found = answer.data.projects.map(toEntry)
  // By id only, here and below: other projects, of this and of other computers, have the same names.
  for (const { id } of found) if (isTombstoned(id) && !isRemovalPending(id)) void cloudApi.deleteProject(id)
  const here = new Map(projectList.get().projects.map((entry) => [entry.id, entry]))
  for (const project of answer.data.projects) {
    const entry = here.get(project.projectId)
    if (entry && !entry.cloudOnly && isNewerThere(project, entry.lastSaved))
      setCloudCopy(project.projectId, { kind: 'newer', at: project.updatedAt })
  }
  const inCloud = new Set(found.map(({ id }) => id))
  const shown = visibleEntries(found, 'id')
  changeProjects(
    (entries) => {
      for (const { id } of entries) if (!inCloud.has(id)) forgetUploaded(id)
      return mergeCloudProjects(entries, shown)
    },
    { cached: false },
  )
}

/** Its copy in the cloud went with it. */
async function sendReturned(projectId: string, projectName: string, projectPath: string | null) {
  if (!projectPath) return
  const loaded = await globalThis.desktopApi?.timelineAPI.load(projectPath)
  if (!loaded?.success) return
  const { syncSavedProject } = await import('./sync')
  await syncSavedProject({ projectId, projectName, projectPath, timeline: loaded.timeline })
}

let isConnected = false

/** Has the list of projects follow the cloud of the signed-in user. */
export function connectCloud(): void {
  if (isConnected) return
  isConnected = true
  let owner: string | undefined
  authService.onAuthChange((user) => {
    // What the one before had in the cloud is nobody else's business.
    if (owner && user?.id !== owner)
      changeProjects((entries) => mergeCloudProjects(entries, []), { cached: false })
    owner = user?.id
  })
  onProjectsLoaded(() =>
    mergeCloud().catch((error) => console.warn('[useProjects] Cloud merge failed:', messageOf(error))),
  )
  onProjectReturned(({ id, name, path }) => sendReturned(id, name, path))
  onRemoval(async ({ id }) => {
    const answer = await cloudApi.deleteProject(id)
    if (!answer.success && answer.error !== NOT_AUTHENTICATED)
      console.warn('[useProjects] Cloud delete skipped for', id, answer.error)
  })
}
