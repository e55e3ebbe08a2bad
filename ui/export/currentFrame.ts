import { hasClearGround, picturedState } from '@/common/graphics'
import type { EditorState } from '@/common/project'
import { desktop } from '@/host/bridge'
import { buildExportTimelinePayload } from './exportPayload'
import { frameBaseName } from './fileName'
import { askSavePath } from './savePath'

/** Saves the picture under the playhead as the film would show it; answers its path, null without a place. */
export async function exportCurrentFrame(project: EditorState, time: number): Promise<string | null> {
  const state = picturedState(project)
  const fps = state.fps || 30
  const payload = buildExportTimelinePayload(state, { range: { startSec: time, endSec: time + 1 / fps } })
  payload.transparent = hasClearGround(project)
  const name = frameBaseName(state.projectName, time, fps)
  const path = await askSavePath('Einzelbild exportieren nach...', name, '.png', 'PNG-Bild')
  if (!path) return null
  const answer = await desktop().exportAPI.stillFrame(payload, path)
  if (!answer.success) throw new Error(answer.error)
  return path
}
