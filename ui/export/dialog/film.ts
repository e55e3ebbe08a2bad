import { getEffectDefinition } from '@/common/effects'
import type { ExportProgressEvent, WysiwygExportSuccess } from '@/common/export'
import type { EditorState, ExportTimelinePayload } from '@/common/project'
import { desktop } from '@/host/bridge'
import { type CaptionFormat, captionFileText } from '../captions'
import { buildExportTimelinePayload } from '../exportPayload'
import { findFormat } from '../presets'
import { askSavePath } from '../savePath'
import { runWysiwygExport, WysiwygExportError } from '../wysiwygClient'
import { type ExportSettings, encoderOf } from './settings'
import { type Size, sameSize } from './sizes'

export interface FilmOrder {
  state: EditorState
  settings: ExportSettings
  /** Without folder and extension. */
  baseName: string
  canvas: Size
  size: Size
  preferHardware: boolean
  /** Brings the sound to the project's loudness; else the film sounds like the preview. */
  matchLoudness?: boolean
  /** The captions' file beside the film, if any. */
  captions: CaptionFormat | null
  signal: AbortSignal
  onProgress: (progress: Pick<ExportProgressEvent, 'percent' | 'status'>) => void
}

export interface ExportedFilm {
  path: string
  captionsPath: string | null
  /** What the user should look at before the film goes out. */
  warnings: string[]
}

const list = (names: readonly string[]) => names.join(', ')

/** Media without a file that a clip of the film needs. */
function missingMedia({ unresolvedMedia, tracks, media, editorState }: ExportTimelinePayload): string[] {
  const nested = (editorState.compositions ?? []).flatMap((composition) => composition.tracks ?? [])
  const used = new Set([...tracks, ...nested].flatMap(({ clips }) => clips.map(({ mediaId }) => mediaId)))
  return media
    .filter(({ id }) => unresolvedMedia.includes(id) && used.has(id))
    .map(({ name, id }) => name || id)
}

const hasMovingPicture = ({ tracks }: ExportTimelinePayload) =>
  tracks.some(({ clips }) => clips.some(({ type, isFreezeFrame }) => type === 'video' && !isFreezeFrame))

/** What the finished film lacks, in the user's words. */
export function filmWarnings(payload: ExportTimelinePayload, result: WysiwygExportSuccess): string[] {
  const { audioMissing, audioSkipped, undrawnEffects, frozen, staleFrames } = result
  const effects = undrawnEffects.map((id) => getEffectDefinition(id)?.displayName ?? id)
  const missing = missingMedia(payload)
  return [
    missing.length > 0 && `Im Film fehlen Medien, deren Datei nicht gefunden wurde: ${list(missing)}.`,
    audioMissing &&
      'Dieses Video hat keinen Ton — der Ton konnte nicht gemischt werden (meist ist die Festplatte voll). Platz schaffen und erneut exportieren.',
    audioSkipped.length > 0 &&
      `Ton fehlt für ${audioSkipped.length} Clip(s): ${list(audioSkipped)}. Das Ergebnis ist unvollständig; bitte erneut exportieren.`,
    effects.length > 0 &&
      `Diese Effekte konnten nicht gezeichnet werden und fehlen im Film: ${list(effects)}.`,
    frozen &&
      hasMovingPicture(payload) &&
      'Das Bild dieses Videos steht fast still. Wenn es sich bewegen sollte, bitte erneut exportieren.',
    staleFrames > 0 &&
      `Die Vorschau brauchte für ${staleFrames} Bild(er) einen zweiten Anlauf. Bitte sieh den Film kurz durch.`,
  ].filter((warning) => warning !== false)
}

/** Writes the captions under the film's name; answers their path, or a warning in place of it. */
async function writeCaptions(
  { state, settings, captions }: FilmOrder,
  film: string,
  payload: ExportTimelinePayload,
) {
  const text = captions && captionFileText(captions, state.tracks, settings.fps, payload)
  if (!text) return { path: null }
  const path = film.replace(/\.[^./\\]+$/, `.${captions}`)
  const answer = await desktop()
    .fs.writeFile(path, text)
    .catch((error: Error) => ({ success: false as const, error: error.message }))
  return answer.success
    ? { path }
    : { path: null, warning: `Die Untertitel konnten nicht gespeichert werden: ${answer.error}` }
}

/** Asks for a place and renders the film there; null when the user gives no place. */
export async function exportFilm(order: FilmOrder): Promise<ExportedFilm | null> {
  const { state, settings, baseName, canvas, size, signal, onProgress } = order
  const { extension } = findFormat(settings.format)!
  const payload = buildExportTimelinePayload({
    ...state,
    fps: settings.fps,
    canvasSettings: { ...state.canvasSettings, ...canvas, fps: settings.fps },
  })

  if (order.matchLoudness) payload.editorState.loudnessTarget = state.loudnessTarget

  onProgress({ percent: 0, status: 'Wähle Speicherort...' })
  const path = await askSavePath('Video exportieren nach...', baseName, extension, 'Video')
  if (!path) return null

  onProgress({ percent: 1, status: 'Vorschau wird geladen...' })
  const result = await runWysiwygExport({
    payload,
    outputPath: path,
    encoder: { ...encoderOf(settings), preferHardware: order.preferHardware },
    shards: settings.codec === 'prores' ? 1 : undefined,
    scaleTo: sameSize(size, canvas) ? undefined : size,
    signal,
    onProgress,
  })
  const { encoder, shards, ms, framesPerSec } = result
  const speed = framesPerSec ? `, ${framesPerSec} frames/s` : ''
  console.log(`[ExportDialog] WYSIWYG export: ${encoder}, ${shards} shard(s), ${ms} ms${speed}`)

  const captions = await writeCaptions(order, path, payload)
  const warnings = filmWarnings(payload, result)
  if (captions.warning) warnings.push(captions.warning)
  return { path, captionsPath: captions.path, warnings }
}

/** Null for an export that the user stopped. */
export function exportFailure(error: unknown): string | null {
  const message = error instanceof Error ? error.message : String(error)
  const code = error instanceof WysiwygExportError ? error.code : null
  if (code === 'ABORTED') return null
  return code === 'MOUNT_FAILED'
    ? `Die Vorschau konnte nicht im Hintergrund geladen werden: ${message}`
    : message
}
