import { formatBytes, messageOf } from '@/common/basics'
import { withSlashes } from '@/common/media'
import { formatDurationLabel } from '@/common/project'
import { desktop } from '@/host/bridge'
import { lastWritten } from '@/making/world/projects'
import {
  changeProjects,
  cloudCopies,
  type HomeProjectEntry,
  isRemovalPending,
  isTombstoned,
  projectList,
  registerProjectCompanion,
  setCloudCopy,
  setCloudUser,
  unentomb,
  wasDeleted,
} from '@/ui/projects'
import { authService } from '@/ui/shell/account'
import { globalToast } from '@/ui/shell/toast'
import { type CloudProjectSummary, cloudApi } from './cloudApi'
import { NOT_AUTHENTICATED } from './inWords'
import { isNewerThere } from './revisions'
import { deleteInCloud, syncSavedProject } from './sync'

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
  cloudRevision: project.revision,
  createdAt: project.updatedAt,
  modifiedAt: project.updatedAt,
  duration: project.facts?.durationSeconds ? formatDurationLabel(project.facts.durationSeconds) : undefined,
  size: project.totalSize ? formatBytes(project.totalSize) : undefined,
  favorited: false,
})

/** Marks what the cloud has too, and puts what only the cloud has in front. */
export function mergeCloudProjects(entries: readonly HomeProjectEntry[], cloud: readonly HomeProjectEntry[]) {
  const byId = new Map(cloud.map((entry) => [entry.id, entry]))
  const local = new Set(entries.filter(({ cloudOnly }) => !cloudOnly).map(({ id }) => id))
  const marked = entries
    .filter(({ id }) => local.has(id))
    .map((entry) => {
      const { cloudUpdatedAt, cloudRevision } = byId.get(entry.id) ?? {}
      if (cloudUpdatedAt) return { ...entry, cloudSynced: true, cloudUpdatedAt, cloudRevision }
      // Another computer has deleted it there, or somebody else is signed in.
      return entry.cloudSynced
        ? { ...entry, cloudSynced: false, cloudUpdatedAt: undefined, cloudRevision: undefined }
        : entry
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

/** What another computer has deleted there is on this one alone, whatever was known of it before. */
function forgetGone(entries: Iterable<HomeProjectEntry>, cloud: ReadonlySet<string>, askedAt: number) {
  for (const { id } of entries) {
    const copy = cloudCopies.get()[id]
    if (copy?.kind === 'current' && copy.at < askedAt && !cloud.has(id)) setCloudCopy(id, null)
  }
}

async function mergeCloud(): Promise<void> {
  const askedAt = Date.now()
  const answer = await cloudApi.listProjects()
  if (!answer.success) {
    // A spent budget has its own words, and without a sign-in nobody expects any.
    if (!answer.code && answer.error !== NOT_AUTHENTICATED) tellFailure(answer.error)
    return
  }
  toldFailure = ''
  const here = new Map(projectList.get().projects.map((entry) => [entry.id, entry]))
  forgetGone(here.values(), new Set(answer.data.projects.map(({ projectId }) => projectId)), askedAt)
  const shown: HomeProjectEntry[] = []
  for (const project of answer.data.projects) {
    // By its id only: other projects, of this and of other computers, have the same names.
    const { projectId: id, projectName: name, revision } = project
    const entry = here.get(id)
    const isHere = entry !== undefined && !entry.cloudOnly
    if (!isHere && isRemovalPending(id)) continue
    if (!isHere && isTombstoned(id)) {
      if (wasDeleted(id, revision)) {
        void deleteInCloud(id)
        continue
      }
      // Another computer has gone on with it.
      unentomb({ id, name })
    }
    const isNewer = isHere && isNewerThere(project, entry.lastSaved)
    if (isNewer) setCloudCopy(id, { kind: 'newer', at: project.updatedAt })
    // Whoever deletes the state of this computer has not seen the newer one.
    shown.push(isNewer ? { ...toEntry(project), cloudRevision: undefined } : toEntry(project))
  }
  changeProjects((entries) => mergeCloudProjects(entries, shown), { cached: false })
}

/** For projects that no editor has open, and so none saves. */
async function sendFromDisk(projectId: string, projectName: string, projectPath: string | null) {
  if (!projectPath) return
  const loaded = await globalThis.desktopApi?.timelineAPI.load(projectPath)
  if (!loaded?.success) return
  await syncSavedProject({ projectId, projectName, projectPath, timeline: loaded.timeline })
}

/** What a run has made of a closed project is to be found on other computers, too. */
async function sendWritten() {
  const { projectPath } = lastWritten.get()!
  const listed = await desktop().projectAPI.listAll()
  const entry = listed.projects?.find(({ path }) => withSlashes(path) === withSlashes(projectPath))
  if (entry) await sendFromDisk(entry.id, entry.name, projectPath)
}

let isConnected = false

export function connectCloud(): void {
  if (isConnected) return
  isConnected = true
  let owner: string | undefined
  authService.onAuthChange((user) => {
    // What the one before had in the cloud is nobody else's business.
    if (owner && user?.id !== owner)
      changeProjects((entries) => mergeCloudProjects(entries, []), { cached: false })
    owner = user?.id
    if (owner) setCloudUser(owner)
  })
  lastWritten.subscribe(() => {
    sendWritten().catch((error) => console.warn('[useProjects] Cloud sync skipped:', messageOf(error)))
  })
  registerProjectCompanion({
    onListed: () =>
      mergeCloud().catch((error) => console.warn('[useProjects] Cloud merge failed:', messageOf(error))),
    // Its copy in the cloud went with it.
    onFoundAgain: ({ id, name, path }) => sendFromDisk(id, name, path),
    async onRemoved({ id, name }) {
      const answer = await deleteInCloud(id)
      if (answer.success) {
        if (answer.data.livesOn)
          globalToast.info(
            `„${name}“ bleibt in der Cloud: Ein anderer Computer hat seitdem daran gearbeitet.`,
          )
      } else if (answer.error !== NOT_AUTHENTICATED)
        console.warn('[useProjects] Cloud delete skipped for', id, answer.error)
    },
  })
}
