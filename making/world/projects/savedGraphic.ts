import type { SavedGraphic } from '@/common/graphics'
import { loadProjectPayload } from '@/common/project'
import { desktop } from '@/host/bridge'

export async function loadSavedGraphic(projectPath: string): Promise<SavedGraphic> {
  const answer = await desktop().timelineAPI.load(projectPath)
  if (!answer.success) throw new Error(answer.error)
  const { editorExtensions, ...file } = loadProjectPayload(answer.timeline)
  return { ...file, graphicDocument: editorExtensions?.graphicDocument }
}
