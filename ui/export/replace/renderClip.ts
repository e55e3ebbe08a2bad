import type { TimelineClip } from '@/common/project'
import { orThrow } from '@/common/results'
import { desktop } from '@/host/bridge'
import type { FilmWatch } from '@/making/world'
import { importRender } from '@/ui/editor/media'
import type { EditorContextValue } from '@/ui/editor/state'
import { globalToast } from '@/ui/shell/toast'
import { exportInQueue } from '../queue/run'
import { exportQueue } from '../queue/store'
import { clipFilmRequest, isAsFilmed, type RenderFormat } from './clipFilm'

export async function renderAndReplace(
  editor: EditorContextValue,
  clip: TimelineClip,
  { format, signal, onProgress }: FilmWatch & { format: RenderFormat },
) {
  const name = `${clip.title || clip.name || clip.type} gerendert`
  const place = orThrow(await desktop().exportAPI.renderPath(name, editor.view.get().currentProjectPath))
  // Of a sound nothing is drawn.
  const extension = clip.type === 'audio' ? 'wav' : format
  const outputPath = place.path.replace(/\.mp4$/, `.${extension}`)
  const request = clipFilmRequest(editor.getState(), clip, format)
  const { warnings } = await exportInQueue({ ...request, outputPath }, { signal, onProgress })
  const render = {
    path: outputPath,
    name: `${name}.${extension}`,
    type: `${clip.type === 'audio' ? 'audio' : 'video'}/${extension}`,
  }
  const medium = await importRender(editor, render)
  if (!medium) throw new Error('Der gerenderte Clip konnte nicht ins Projekt übernommen werden.')
  // It lies with the media now, and nobody could open it from the list of exports.
  const done = exportQueue.get().find((job) => job.outputPath === outputPath)
  if (done) await desktop().exportAPI.cancelQueued(done.id)
  if (!isAsFilmed(editor.getState(), clip))
    throw new Error('Der Clip wurde inzwischen geändert oder gesperrt. Sein Film liegt bei den Medien.')
  editor.dispatch({
    type: 'REPLACE_WITH_RENDER',
    payload: { clipId: clip.id, mediaId: medium.id, format: extension },
  })
  if (warnings.length > 0) globalToast.warning(`„${name}“ – bitte prüfen: ${warnings.join(' ')}`, 0)
}
