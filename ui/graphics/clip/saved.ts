import { asGraphicDocument, type GraphicDocument, getGraphicExportMeta } from '@/common/graphics'
import { desktop } from '@/host/bridge'

/** The graphic of a saved project; none for one without a composition. */
export async function loadGraphic(projectPath: string): Promise<GraphicDocument | null> {
  const answer = await desktop().timelineAPI.load(projectPath)
  if (!answer.success) throw new Error(answer.error)
  const doc = asGraphicDocument(answer.timeline.editorExtensions?.graphicDocument)
  return getGraphicExportMeta(doc) ? doc : null
}
