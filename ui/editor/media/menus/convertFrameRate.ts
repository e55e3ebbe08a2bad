/*
 * Asks for a target rate, has a copy written at that rate, and lets the medium play the copy. The
 * work runs inside whileAtWork under the path of the open project. writeCopy reports progress and
 * reads the facts of the finished file, which playOtherFile then puts in place along with the
 * action built here.
 */
import { actionWith } from '@/common/editing'
import { filePathOf, readingPath } from '@/common/media'
import type { MediaItem } from '@/common/project'
import { currentProject } from '@/making/world/projects'
import { askText } from '@/ui/editor/kit'
import { whileAtWork } from '@/ui/projects'
import { globalToast } from '@/ui/shell/toast'
import { constantRatePath, suggestedRate, VFR_TARGET_RATES } from './frameRate'
import { copyEnding, type Editor, playOtherFile, writeCopy } from './otherFile'

/** Writes a copy with a constant frame rate, which then takes the medium's place. */
export const convertFrameRate = (editor: Editor, item: MediaItem) =>
  whileAtWork(currentProject.get()?.path, () => convert(editor, item))

async function convert(editor: Editor, item: MediaItem) {
  const api = globalThis.desktopApi
  const project = currentProject.get()
  const source = filePathOf(item.path || item.url)
  if (!api || !project || !source) return
  if (item.isGrowing)
    return void globalToast.warning(`„${item.name}“ wird noch aufgenommen. Konvertiere es danach.`)
  // The suggestion is the listed rate closest to the measured one: 29.5 fills in 29.97.
  const typed = await askText({
    title: item.name,
    text: `Verfügbar: ${VFR_TARGET_RATES.join(', ')}`,
    label: 'Ziel-Bildrate (FPS):',
    value: String(suggestedRate(item.fps)),
    confirmLabel: 'Konvertieren',
  })
  // A decimal comma is accepted: "23,976" becomes 23.976. A cancelled prompt gives NaN.
  const targetFps = Number(typed?.replace(',', '.'))
  // Written as a negation so that NaN stops here as well. Positive rates outside the list pass.
  if (!(targetFps > 0)) return

  const ending = copyEnding(item.traits?.hasAlpha)
  const wanted = constantRatePath(source, targetFps, ending)
  // It may be the user's own, or the copy of a film beside it that has another ending.
  const { exists: isTaken } = await api.fs.exists(wanted)
  const output = isTaken ? readingPath(source, ending) : wanted
  // writeCopy calls back with source and output, which go on ahead of the rate.
  const answer = await writeCopy(editor, project, item, [source, output], (...files) =>
    api.ffmpegEncodeAPI.conformVFR(...files, targetFps),
  )
  // Null means that the user gave up the copy, which needs no error message.
  if (!answer) return
  if (!answer.success) return void globalToast.error(`VFR-Konvertierung fehlgeschlagen: ${answer.error}`)
  const { outputPath: conformedPath, facts } = answer
  const made = { mediaId: item.id, conformedPath, targetFps, traits: facts.traits }
  const action = actionWith('VFR_CONFORM_COMPLETE', made)
  await playOtherFile(editor, project, item, { path: conformedPath, facts, action })
}
