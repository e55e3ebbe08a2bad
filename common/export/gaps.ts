import { counted } from '@/common/basics'
import { getEffectDefinition } from '@/common/effects'
import type { ExportTimelinePayload, TimelineClip } from '@/common/project'
import { clipsWithin, drawnClips } from '@/common/timeline'
import { stretchOf } from './interchange/prepare'
import type { WysiwygExportSuccess } from './messages'

const list = (names: readonly string[]) => names.join(', ')

/** Media without a file that a clip of the film needs. */
function missingMedia({ tracks, editorState, media, unresolvedMedia, ...range }: ExportTimelinePayload) {
  const clips = clipsWithin(stretchOf(tracks, range), editorState.compositions)
  const used = new Set(clips.map(({ mediaId }) => mediaId))
  return media
    .filter(({ id }) => unresolvedMedia.includes(id) && used.has(id))
    .map(({ name, id }) => name || id)
}

/** Pictures that a finished film lacks, in the user's words. */
export function filmGaps(
  payload: ExportTimelinePayload,
  { undrawnEffects }: Pick<WysiwygExportSuccess, 'undrawnEffects'>,
): string[] {
  const undrawn = undrawnEffects.map((id) => getEffectDefinition(id)?.displayName ?? id)
  const missing = missingMedia(payload)
  return [
    missing.length > 0 && `Im Film fehlen Medien, deren Datei nicht gefunden wurde: ${list(missing)}.`,
    undrawn.length > 0 &&
      `Diese Effekte oder Schriften konnten nicht gezeichnet werden und fehlen im Film: ${list(undrawn)}.`,
  ].filter((warning) => warning !== false)
}

/** Whether a film stands still although videos play in it; a pass shows only where they are. */
export function isFrozen(
  { tracks, editorState, renderPass, ...range }: ExportTimelinePayload,
  { frozen }: Pick<WysiwygExportSuccess, 'frozen'>,
): boolean {
  const plays = ({ type, isFreezeFrame }: TimelineClip) => type === 'video' && !isFreezeFrame
  return frozen && !renderPass && drawnClips(stretchOf(tracks, range), editorState.compositions).some(plays)
}

/** What people should look at before a finished film goes out, in their words. */
export function filmWarnings(payload: ExportTimelinePayload, result: WysiwygExportSuccess): string[] {
  const { audioMissing, audioSkipped, staleFrames } = result
  return [
    ...filmGaps(payload, result),
    audioMissing &&
      'Dieses Video hat keinen Ton — der Ton konnte nicht gemischt werden (meist ist der Datenträger voll). Platz schaffen und erneut exportieren.',
    audioSkipped.length > 0 &&
      `Ton fehlt für ${audioSkipped.length} Clip(s): ${audioSkipped.join(', ')}. Das Ergebnis ist unvollständig; bitte erneut exportieren.`,
    isFrozen(payload, result) &&
      'Das Bild dieses Videos steht fast still. Wenn es sich bewegen sollte, bitte erneut exportieren.',
    staleFrames > 0 &&
      `Die Vorschau brauchte für ${counted(staleFrames, 'Bild', 'Bilder')} einen zweiten Anlauf. Bitte sieh den Film kurz durch.`,
  ].filter((warning) => warning !== false)
}
