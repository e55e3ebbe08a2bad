import { filmGaps, isFrozen, type WysiwygExportSuccess } from '@/common/export'
import type { ExportTimelinePayload } from '@/common/project'

/** What the user should know of a finished film; null when nothing is wrong with it. */
export function noticeOf(payload: ExportTimelinePayload, result: WysiwygExportSuccess): string | null {
  const { audioMissing, audioSkipped } = result
  const notices = [
    isFrozen(payload, result) &&
      'Das Bild dieses Videos steht fast still — der Video-Decoder kam nicht nach (meist volle Festplatte oder voll belegte Grafikkarte). Platz schaffen und „Neu rendern“ drücken.',
    audioMissing &&
      'Dieses Video hat keinen Ton — der Ton konnte nicht gemischt werden (meist ist die Festplatte voll). Platz schaffen und „Neu rendern“ drücken.',
    audioSkipped.length > 0 &&
      `Ton fehlt für ${audioSkipped.length} Clip(s): ${audioSkipped.join(', ')}. Das Ergebnis ist unvollständig; bitte erneut rendern.`,
    ...filmGaps(payload, result),
  ].filter((notice) => notice !== false)
  return notices.length > 0 ? notices.join(' ') : null
}
