/*
 * Carries a project through creating, opening, closing and deleting, and keeps the session in step
 * with each. Opening does the most: the manager opens, identity and disk are brought up to date,
 * the session switches, and only then does background work begin. Deletion goes the other way and
 * lets go of the project before its files are removed.
 */
import { rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { failed, isPlainFileName, mayFail, tellHost } from '@/host/ground'
import { handleAnswering, notifyPages } from '@/host/handlers'
import { systemFolder } from '@/host/paths'
import { releaseLock } from '../disk/lock'
import { deleteLocalManifest } from '../manifest/cloudManifests'
import { loadManifest } from '../manifest/manifestFile'
import { getCurrentProjectPath, isCurrentProject, setCurrentProject } from '../opening/currentProject'
import { createProject, deleteProject, listAllProjects, openProject, settleProject } from '../projectManager'
import { followDisk } from '../shelf/followDisk'
import { chooseRoot } from '../shelf/formerRoot'
import { giveOwnIdentity } from '../shelf/ownIdentity'
import { keepLastState, seeAnew } from '../timeline/timelineManager'
import { prepareMedia } from './prepareMedia'

/** Pages let go of players and object addresses in this time; open ones block a deletion on Windows. */
const RELEASE_MS = 200

export function registerOpenProjectHandlers() {
  handleAnswering('project:create', async (_, name, options) => {
    const answer = await createProject(name, options ?? {})
    // A failed creation, or one made with `aside`, returns before the lock or the session is
    // touched.
    if (!answer.success || options?.aside) return answer
    // Nobody would close what nobody has opened.
    if (options?.keepCurrentProject) await releaseLock(answer.projectPath)
    else await setCurrentProject(answer.projectPath)
    return answer
  })

  handleAnswering('project:open', async (_, projectPath, options) => {
    const answer = await openProject(projectPath, options ?? {})
    // A failed opening leaves the session with the project it had.
    if (answer.success) {
      // The manifest in the answer was read before the project got its own identity, so it is
      // loaded again. A read-only opening skips this.
      if (!answer.readOnly && (await giveOwnIdentity(projectPath)))
        answer.manifest = await loadManifest(projectPath)
      await followDisk(projectPath)
      // A page that goes on with its own state has not seen what others have saved.
      if (!options?.keepsOwn) seeAnew(projectPath)
      await setCurrentProject(projectPath, answer)
      // Neither job is awaited, so the page has its answer while media are still being prepared. A
      // read-only opening starts neither.
      if (!answer.readOnly) {
        // A process that was killed left its last state without a copy.
        void keepLastState(projectPath)
        void prepareMedia(projectPath)
      }
      tellHost('projectOpened', { projectPath, readOnly: Boolean(answer.readOnly) })
    }
    return answer
  })

  handleAnswering('project:close', async () => {
    await setCurrentProject(null)
    return { success: true } as const
  })

  handleAnswering('project:settle', (_, projectPath) => settleProject(projectPath))

  handleAnswering('project:setRoot', async (_, path) => {
    // Null skips the check and goes straight to `chooseRoot`. A path that does not exist makes
    // `stat` reject instead of giving this message.
    if (path !== null && !(await stat(path)).isDirectory()) return failed('Das ist kein Ordner.')
    return { success: true as const, path: await chooseRoot(path) }
  })

  handleAnswering('project:listAll', () => listAllProjects(), { projects: [] })

  handleAnswering('project:delete', async (_, projectPath, options) => {
    console.log('[IPC] Delete project:', projectPath, options, 'current:', getCurrentProjectPath())
    // The order matters: the session lets go first, then the pages are told, and the deletion
    // starts only after they had `RELEASE_MS` to close their files.
    if (isCurrentProject(projectPath)) await setCurrentProject(null)
    notifyPages('project:releaseMedia', projectPath)
    await sleep(RELEASE_MS)
    const answer = await deleteProject(projectPath, options ?? {})
    console.log('[IPC] Delete result:', answer)
    if (!answer.success) return answer
    // Asked a second time because the project may have been opened again during the wait or the
    // deletion.
    if (isCurrentProject(projectPath)) await setCurrentProject(null)
    const { projectId } = options ?? {}
    // The id becomes one segment of a path in `forgetCloudCopy`, so without a plain name both
    // cleanups are skipped.
    if (isPlainFileName(projectId)) {
      mayFail('[IPC] deleteLocalManifest failed:', () => deleteLocalManifest(projectId))
      await forgetCloudCopy(projectId)
    }
    return answer
  })
}

/** Or the cloud sync would bring the project back at the next start. */
async function forgetCloudCopy(projectId: string) {
  const copy = join(systemFolder('userData'), 'cloud-cache', 'projects', projectId)
  // The project itself is already gone by now, so a copy that still resists after the retries does
  // not turn the answer into a failure.
  await rm(copy, { recursive: true, force: true, maxRetries: 3, retryDelay: 150 }).catch(() => {})
}
