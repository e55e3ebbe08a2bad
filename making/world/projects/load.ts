import { attempt } from '@/common/basics'
import { editorInitialState, type OpenProject, syncedReducer } from '@/common/editing'
import { loadProjectPayload, type ProjectManifest } from '@/common/project'
import { type DesktopApi, desktop } from '@/host/bridge'
import { loadProjectMedia } from './media'
import { isSameProject, PROJECT_GONE, type ProjectPlace } from './same'

export type ProjectApi = Pick<DesktopApi, 'timelineAPI' | 'assetAPI' | 'fs'>

/** Name, rate and picture size of a project that was never saved stand there alone. */
async function readManifest(api: ProjectApi, projectPath: string): Promise<ProjectManifest | null> {
  const file = await api.fs.readFile(`${projectPath}/project.json`).catch(() => null)
  return attempt(() => JSON.parse(new TextDecoder().decode(file?.success ? file.data : undefined)), null)
}

/** Fails where another project has got the place meanwhile, before any file comes into it. */
export async function expectProject({ path, id }: Pick<OpenProject, 'path' | 'id'>): Promise<void> {
  const found = id && (await readManifest(desktop(), path))?.project_id
  if (found && found !== id) throw new Error(PROJECT_GONE)
}

/** Whether a project still lies where it did; it need not be among those of the home page. */
export async function isStillThere(project: ProjectPlace): Promise<boolean> {
  const { projectPath } = project
  const manifest = projectPath ? await readManifest(desktop(), projectPath) : null
  return manifest !== null && isSameProject(project, { projectPath, projectId: manifest.project_id })
}

/** The state that an editor would show after opening the project; the id is null for one whose manifest is lost. */
export async function loadProjectState(projectPath: string, api: ProjectApi = desktop()) {
  const [loaded, manifest] = await Promise.all([
    api.timelineAPI.load(projectPath),
    readManifest(api, projectPath),
  ])
  if (!loaded.success) {
    console.warn('[ProjectAccess] The timeline is not readable:', loaded.error)
    throw new Error(manifest ? 'Die Timeline des Projekts konnte nicht gelesen werden.' : PROJECT_GONE)
  }
  const { timeline } = loaded
  const payload = loadProjectPayload(timeline, manifest)
  // The home page may have renamed the project since it was saved.
  payload.projectName = manifest?.name || payload.projectName
  const opened = syncedReducer(editorInitialState, { type: 'LOAD_PROJECT', payload })
  const { mediaItems } = await loadProjectMedia(api, projectPath, timeline)
  const state = mediaItems.length
    ? syncedReducer(opened, { type: 'LOAD_MEDIA', payload: mediaItems })
    : opened
  return { state, id: manifest?.project_id ?? null, savedAt: timeline.saved_at }
}
