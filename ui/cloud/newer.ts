import { loadProjectPayload } from '@/common/project'
import { orThrow } from '@/common/results'
import { desktop } from '@/host/bridge'
import { takeTurnSnapshot } from '@/making/chat/turns'
import { loadProjectMedia } from '@/making/world/projects'
import type { EditorContextValue } from '@/ui/editor/state'
import { loadProjects, ownProjectOf, rememberRevision, setCloudCopy } from '@/ui/projects'
import { globalToast } from '@/ui/shell/toast'
import { cloudApi } from './cloudApi'
import { fetchInto } from './fetchMedia'
import { openCloudProject } from './open'
import { withoutSync } from './sync'

type Editor = Pick<EditorContextValue, 'clearHistory' | 'dispatch' | 'getState' | 'saveProject' | 'view'>

/** Goes on with what another computer has saved. The own state stays in the project's versions. */
export const takeNewer = (
  { clearHistory, dispatch, getState, saveProject, view }: Editor,
  projectId: string,
) =>
  withoutSync(projectId, async () => {
    const { currentProjectPath: projectPath, projectManifest } = view.get()
    if (!projectPath) throw new Error('Das Projekt ist nicht offen.')
    const { manifest } = orThrow(await cloudApi.getProject(projectId)).data
    const replace = async () => {
      let kept = getState()
      let aside: Awaited<ReturnType<typeof takeTurnSnapshot>> | undefined
      await fetchInto({ projectPath, cloudId: projectId }, manifest, async () => {
        kept = getState()
        if (!(await saveProject(true)))
          throw new Error('Der Stand dieses Computers lässt sich nicht sichern.')
        // The versions of ordinary saves make room for later ones.
        aside = await takeTurnSnapshot({ projectPath })
      })
      const loaded = orThrow(await desktop().timelineAPI.load(projectPath))
      const { mediaItems } = await loadProjectMedia(desktop(), projectPath, loaded.timeline)
      return { kept, aside, timeline: loaded.timeline, mediaItems }
    }
    let { kept, aside, timeline, mediaItems } = await replace()
    // Runs go on editing meanwhile, and that belongs to the own state.
    while (getState() !== kept) ({ kept, aside, timeline, mediaItems } = await replace())
    rememberRevision(projectId, manifest.revision)
    dispatch({ type: 'LOAD_PROJECT', payload: loadProjectPayload(timeline, projectManifest) })
    if (mediaItems.length > 0) dispatch({ type: 'LOAD_MEDIA', payload: mediaItems })
    // Steps of the own state would take the other one away with them.
    clearHistory()
    setCloudCopy(projectId, { kind: 'current', at: Date.now() })
    if (aside) globalToast.info('Der bisherige Stand liegt als Sicherung im Projekt.', 0, ownProjectOf(aside))
  })

/** Makes a project of its own out of what another computer has saved; the cloud gets the state of this one. */
export async function keepBoth({ saveProject }: Editor, projectId: string) {
  const copied = orThrow(await withoutSync(projectId, () => openCloudProject(projectId, { asCopy: true })))
  rememberRevision(projectId, copied.revision)
  setCloudCopy(projectId, { kind: 'sending' })
  await Promise.all([saveProject(false), loadProjects()])
}
