import { basename } from 'node:path'
import type { WysiwygExportRequest, WysiwygExportResult } from '@/common/export'
import type { ExportTimelinePayload } from '@/common/project'
import type { RunningApp } from './app'

interface Film {
  /** Clips of each track, the upper tracks first. */
  tracks: readonly (readonly object[])[]
  media: readonly object[]
  width: number
  height: number
  fps?: number
  seconds: number
  background?: string
}

/** A timeline as the editor hands it to whoever makes its film. */
export function payloadOf({ tracks, media, seconds, fps = 30, background = '#000000', ...size }: Film) {
  const { width, height } = size
  return {
    version: 2,
    media,
    unresolvedMedia: [],
    startSec: 0,
    endSec: seconds,
    durationSec: seconds,
    tracks: tracks.map((clips, t) => ({
      id: `t${t}`,
      name: `t${t}`,
      type: 'video',
      clips: clips.map((clip, c) => ({ id: `c${t}-${c}`, start: 0, ...clip })),
    })),
    canvasSettings: { ...size, fps, aspectRatio: `${width}:${height}`, backgroundColor: background },
    editorState: { canvasWidth: width, canvasHeight: height, fps, proxyMode: 'full', duration: seconds },
  } as unknown as ExportTimelinePayload
}

/** A film is as large as its canvas, unless the request says more. */
export function requestOf(
  payload: ExportTimelinePayload,
  outputPath: string,
  changes: Partial<WysiwygExportRequest> = {},
): WysiwygExportRequest {
  const { width, height, fps } = payload.canvasSettings
  return { jobId: basename(outputPath), payload, outputPath, width, height, fps, ...changes }
}

export const makeFilm = (
  { page }: Pick<RunningApp, 'page'>,
  request: WysiwygExportRequest,
): Promise<WysiwygExportResult> => page.evaluate((request) => desktopApi!.exportAPI.wysiwyg(request), request)
