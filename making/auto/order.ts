import { DEFAULT_VIDEO_TYPE_ID } from '@/common/generation'
import type { EditorState } from '@/common/project'
import { detectEpisodeRequest } from '@/making/script'
import { initKeyStatus } from '@/making/world/proxy'
import { type AutoBrief, normaliseAutoBrief, storedAutoBrief } from './brief'
import { currentFolder } from './folder'
import { changeAutoBrief } from './held'
import { requestedKind } from './kind'
import { asRequested } from './requested'
import { hasSeries } from './setup/series'
import { inShapeOf } from './shape'

/** The order as the form has it. What was chosen there stays, but the words of other requests go before it. */
export function takeOrder(request: string): AutoBrief {
  const order = storedAutoBrief()
  const { chosen } = order
  if (chosen && chosen.request === undefined) changeAutoBrief({ chosen: { ...chosen, request } })
  return order
}

/** "Nächste Folge: …" in the folder of a series, or "Folge 1: …" in any, where no kind of film was chosen. */
async function isEpisodeOfFolder({ projectFolder, videoTypeId, chosen }: AutoBrief, request: string) {
  if (!projectFolder || videoTypeId !== DEFAULT_VIDEO_TYPE_ID || chosen?.fields.includes('videoTypeId'))
    return false
  return detectEpisodeRequest(request)
    ? hasSeries(projectFolder)
    : requestedKind(request, { videoTypeId, projectFolder: null, prompt: '' }) === 'series'
}

/**
 * What a request orders: as the form had it when a message began to wait, else as it has it now. The engine of a
 * service counts only while that has a key.
 */
export async function orderFor(
  request: string,
  order?: AutoBrief,
  project?: EditorState,
): Promise<AutoBrief> {
  await initKeyStatus().catch((error) => console.warn('[autovideo] keys are not known:', error))
  const brief = normaliseAutoBrief(order ?? inShapeOf(project, takeOrder(request)))
  const projectFolder = await currentFolder(brief.projectFolder)
  const asked = asRequested({ ...brief, projectFolder }, request, project)
  return (await isEpisodeOfFolder(asked, request)) ? { ...asked, videoTypeId: 'series' } : asked
}
