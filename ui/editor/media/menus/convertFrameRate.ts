import { filePathOf, readingPath } from '@/common/media'
import type { MediaItem } from '@/common/project'
import { currentProject } from '@/making/world/projects'
import { askText } from '@/ui/editor/kit'
import { whileAtWork } from '@/ui/projects'
import { globalToast } from '@/ui/shell/toast'
import { constantRatePath, suggestedRate, VFR_TARGET_RATES } from './frameRate'
import { copyEnding, type Editor, followConversion, playOtherFile, writtenFacts } from './otherFile'

/** Writes a copy with a constant frame rate, which then takes the medium's place. */
export const convertFrameRate = (editor: Editor, item: MediaItem) =>
  whileAtWork(currentProject.get()?.path, () => convert(editor, item))

async function convert(editor: Editor, item: MediaItem) {
  const api = globalThis.desktopApi
  const project = currentProject.get()
  const source = filePathOf(item.path || item.url)
  if (!api || !project || !source) return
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
  const stop = followConversion(editor, project, mediaId, source)
  const ending = copyEnding(item.traits?.hasAlpha)
  const wanted = constantRatePath(source, targetFps, ending)
  // It may be the user's own, or the copy of a film beside it that has another ending.
  const { exists: isTaken } = await api.fs.exists(wanted)
  const output = isTaken ? readingPath(source, ending) : wanted
  const answer = await api.ffmpegEncodeAPI
    .conformVFR(source, output, targetFps)
    .then(async (made) => (made.success ? { ...made, facts: await writtenFacts(item, output) } : made))
    .catch((error: Error) => ({ success: false as const, error: error.message }))
  stop()
  if (!answer.success) {
    editor.dispatch({ type: 'VFR_CONFORM_ERROR', payload: { mediaId, error: answer.error } })
    globalToast.error(`VFR-Konvertierung fehlgeschlagen: ${answer.error}`)
    return
  }
  const { outputPath: conformedPath, facts } = answer
  const { traits } = facts
  await playOtherFile(editor, project, item, {
    path: conformedPath,
    facts,
    action: { type: 'VFR_CONFORM_COMPLETE', payload: { mediaId, conformedPath, targetFps, traits } },
  })
}
