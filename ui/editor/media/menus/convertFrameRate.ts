import { filePathOf, withSlashes } from '@/common/media'
import type { MediaItem } from '@/common/project'
import { askText } from '@/ui/editor/kit'
import type { EditorContextValue } from '@/ui/editor/state'
import { globalToast } from '@/ui/shell/toast'
import { constantRatePath, suggestedRate, VFR_TARGET_RATES } from './frameRate'

/** Writes a copy with a constant frame rate, which then takes the medium's place. */
export async function convertFrameRate({ dispatch, view }: EditorContextValue, item: MediaItem) {
  const api = globalThis.desktopApi
  const source = filePathOf(item.path || item.url)
  if (!api || !source) return
  const typed = await askText({
    title: item.name,
    text: `Verfügbar: ${VFR_TARGET_RATES.join(', ')}`,
    label: 'Ziel-Bildrate (FPS):',
    value: String(suggestedRate(item.fps)),
    confirmLabel: 'Konvertieren',
  })
  const targetFps = Number(typed?.replace(',', '.'))
  if (!(targetFps > 0)) return

  const mediaId = item.id
  dispatch({ type: 'VFR_CONFORM_START', payload: { mediaId } })
  const stop = api.ffmpegEncodeAPI.onConformVFRProgress(({ percent }) =>
    dispatch({ type: 'VFR_CONFORM_PROGRESS', payload: { mediaId, percent } }),
  )
  const answer = await api.ffmpegEncodeAPI
    .conformVFR(source, constantRatePath(source, targetFps), targetFps)
    .catch((error: Error) => ({ success: false as const, error: error.message }))
  stop()
  if (!answer.success) {
    dispatch({ type: 'VFR_CONFORM_ERROR', payload: { mediaId, error: answer.error } })
    globalToast.error(`VFR-Konvertierung fehlgeschlagen: ${answer.error}`)
    return
  }
  const conformedPath = answer.outputPath
  dispatch({ type: 'VFR_CONFORM_COMPLETE', payload: { mediaId, conformedPath, targetFps } })
  // Without this the next opening would play the old file again.
  const folder = withSlashes(view.get().currentProjectPath ?? '')
  if (!folder) return
  const written = withSlashes(conformedPath)
  const place = written.startsWith(`${folder}/`)
    ? { local_path: written.slice(folder.length + 1) }
    : { original_path: written }
  await api.assetAPI.update(folder, mediaId, { ...place, fps: targetFps })
}
