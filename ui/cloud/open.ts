import { messageOf } from '@/common/basics'
import { asFolderName, takenNames, uniqueProjectName } from '@/common/names'
import type { TimelineFile } from '@/common/project'
import { type HandlerResult, orThrow } from '@/common/results'
import { desktop } from '@/host/bridge'
import { isTombstoned, rememberRevision } from '@/ui/projects'
import { cloudApi } from './cloudApi'
import { fetchInto } from './fetchMedia'

type OpenAnswer = HandlerResult<{ projectPath: string; missing: string[]; revision: number }>

/**
 * Makes a project of this computer out of one that the cloud has. Both keep one identity, unless a copy is wanted
 * beside the one that is here. It gets its place when it is whole: whatever ends the application before leaves the
 * cloud as it is.
 */
export async function openCloudProject(projectId: string, { asCopy = false } = {}): Promise<OpenAnswer> {
  const found = await cloudApi.getProject(projectId)
  if (!found.success) return found
  const { manifest } = found.data
  const timeline = manifest.timelineJson as unknown as Partial<TimelineFile>
  const { projectAPI } = desktop()
  const wanted = `${manifest.projectName || 'Cloud-Projekt'}${asCopy ? ' (Cloud)' : ''}`
  const name = uniqueProjectName(wanted, takenNames(await projectAPI.listAll()))
  const { width, height } = timeline.canvasSettings ?? {}
  const created = await projectAPI.create(asFolderName(name) || 'Projekt', {
    aside: true,
    ...(!asCopy && { projectId }),
    fps: timeline.fps ?? undefined,
    // The type decides which editor opens it.
    projectType: timeline.editorExtensions?.graphicDocument ? 'graphic' : 'video',
    ...(width && height && { resolution: { width, height } }),
  })
  if (!created.success) return created
  const { projectPath } = created
  try {
    const missing = await fetchInto({ projectPath, cloudId: asCopy ? null : projectId }, manifest)
    if (!asCopy && isTombstoned(projectId)) throw new Error('Das Projekt wurde inzwischen gelöscht.')
    const settled = orThrow(await projectAPI.settle(projectPath))
    if (asFolderName(name) !== name) await projectAPI.setName(settled.projectPath, name)
    if (!asCopy) rememberRevision(projectId, manifest.revision)
    return { success: true, projectPath: settled.projectPath, missing, revision: manifest.revision }
  } catch (error) {
    await projectAPI.delete(projectPath, { force: true }).catch(() => {})
    return { success: false, error: messageOf(error) }
  }
}
