import {
  chaptersOf,
  type ExportProgressEvent,
  filmGaps,
  findFormat,
  formatControls,
  fpsOf,
  isFrozen,
  type QueuedExport,
  type WysiwygExportSuccess,
} from '@/common/export'
import type { EditorState, ExportTimelinePayload } from '@/common/project'
import { type CaptionFormat, captionFileText, captionFileWarnings, withoutCaptions } from '../captions'
import type { CaptionWish } from '../captions/modes'
import { buildExportTimelinePayload } from '../exportPayload'
import { exportInQueue } from '../queue/run'
import { askSavePath } from '../savePath'
import { WysiwygExportError } from '../wysiwygClient'
import { hdrFootageOf } from './hdrFootage'
import { type ExportSettings, encoderOf } from './settings'
import { ownSize, type Size, sameSize } from './sizes'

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
  captions: CaptionWish
  signal: AbortSignal
  onProgress: (progress: Pick<ExportProgressEvent, 'percent' | 'status'>) => void
}

export interface ExportedFilm {
  path: string
  captionsPath: string | null
  /** What the user should look at before the film goes out. */
  warnings: string[]
  /** Frames that an earlier film already had. */
  reusedFrames?: number
}

/** What the finished film lacks, in the user's words. */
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
      `Die Vorschau brauchte für ${staleFrames} Bild(er) einen zweiten Anlauf. Bitte sieh den Film kurz durch.`,
  ].filter((warning) => warning !== false)
}

/** What the host makes the film from: a picture of the project as it is now. */
export function filmRequest(
  order: Omit<FilmOrder, 'signal' | 'onProgress'>,
  outputPath: string,
): QueuedExport {
  const { state, settings, canvas, size, captions, matchLoudness, preferHardware } = order
  const fps = fpsOf(settings.format, settings.fps)
  const payload = buildExportTimelinePayload(
    {
      ...state,
      tracks: captions.inPicture ? state.tracks : withoutCaptions(state.tracks),
      canvasSettings: { ...state.canvasSettings, ...canvas },
    },
    { filmRate: fps },
  )
  if (matchLoudness) payload.editorState.loudnessTarget = state.loudnessTarget
  const textOf = (format: CaptionFormat) => captionFileText(format, state.tracks, fps, payload)
  const controls = formatControls(settings.format, 'desktop', settings.codec)
  // A sound asks for no captions, whatever the last film had.
  const beside = controls.captions ? captions.beside : null
  const text = beside && textOf(beside)
  return {
    payload,
    outputPath,
    ...canvas,
    fps,
    encoder: { ...encoderOf(settings), lightLevels: hdrFootageOf(state)?.lightLevels, preferHardware },
    shards: settings.codec === 'prores' ? 1 : undefined,
    scaleTo: sameSize(ownSize(size), ownSize(canvas)) ? undefined : size,
    transparent: controls.alpha && settings.alpha,
    smartRender: true,
    chapters: chaptersOf(state.markers, payload),
    subtitles: captions.inside && controls.subtitles ? textOf('srt') : null,
    sidecar: beside && text ? { extension: beside, text } : null,
  }
}

/** Asks for a place and renders the film there; null when the user gives no place. */
export async function exportFilm(order: FilmOrder): Promise<ExportedFilm | null> {
  const { settings, baseName, signal, onProgress } = order
  const { extension, label } = findFormat(settings.format)!
  const request = filmRequest(order, '')

  onProgress({ percent: 0, status: 'Wähle Speicherort...' })
  const path = await askSavePath('Video exportieren nach...', baseName, extension, label)
  if (!path) return null

  onProgress({ percent: 1, status: 'Vorschau wird geladen...' })
  const result = await exportInQueue({ ...request, outputPath: path }, { signal, onProgress })
  const { encoder, shards, ms, framesPerSec, sidecarPath, sidecarError } = result
  const speed = framesPerSec ? `, ${framesPerSec} frames/s` : ''
  console.log(`[ExportDialog] WYSIWYG export: ${encoder}, ${shards} shard(s), ${ms} ms${speed}`)

  const warnings = filmWarnings(request.payload, result)
  warnings.push(
    ...captionFileWarnings(
      request.sidecar ? order.captions.beside : null,
      order.state.tracks,
      request.payload,
    ),
  )
  if (sidecarError) warnings.push(`Die Untertitel konnten nicht gespeichert werden: ${sidecarError}`)
  return { path, captionsPath: sidecarPath, warnings, reusedFrames: result.reusedFrames }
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
