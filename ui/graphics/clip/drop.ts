import { GRAPHIC_PROJECT_MIME } from '@/common/graphics'
import type { LaneDrop } from '@/ui/editor/features'
import { globalToast } from '@/ui/shell/toast'
import type { GraphicProject } from './place'

export function dragGraphic(data: DataTransfer, { id, path, name }: GraphicProject) {
  data.setData(GRAPHIC_PROJECT_MIME, JSON.stringify({ id, path, name }))
  data.setData('text/plain', name)
  data.effectAllowed = 'copy'
}

/** Answers whether the drop was a graphic. */
export function dropGraphic({ editor, data, trackId, time }: LaneDrop): boolean {
  const text = data.getData(GRAPHIC_PROJECT_MIME)
  if (!text) return false
  const project = JSON.parse(text) as GraphicProject
  const track = editor.getState().tracks.find(({ id }) => id === trackId)
  const own = track?.type === 'video' && !track.locked ? trackId : null
  void import('./place')
    .then(({ placeGraphic }) => placeGraphic(editor, project, { start: time, trackId: own }))
    .catch((error: Error) => globalToast.error(`Einfügen fehlgeschlagen: ${error.message}`))
  return true
}
