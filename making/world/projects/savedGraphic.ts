import type { SavedGraphic } from '@/common/graphics'
import { loadProjectPayload } from '@/common/project'
import { orThrow } from '@/common/results'
import { desktop } from '@/host/bridge'

export async function loadSavedGraphic(projectPath: string): Promise<SavedGraphic> {
  const { timeline } = orThrow(await desktop().timelineAPI.load(projectPath))
  const { editorExtensions, ...file } = loadProjectPayload(timeline)
  return { ...file, graphicDocument: editorExtensions?.graphicDocument }
}
