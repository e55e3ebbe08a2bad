import { computeTracksDuration, type ExportTimelinePayload } from '@/common/project'
import type { ExportSurfaceMeta } from './surface'

const positive = (value: unknown): number => (Number(value) > 0 ? Number(value) : 0)

/** Of a frame. Times that follow from an edit are rounded to millionths of a second; that is no further one. */
const ROUNDING = 1e-3

export function surfaceMeta(payload: ExportTimelinePayload): ExportSurfaceMeta {
  const { canvasSettings: canvas, editorState } = payload
  const canvasWidth = positive(canvas.width) || 1920
  const canvasHeight = positive(canvas.height) || 1080
  const fps = positive(canvas.fps) || positive(editorState.fps) || 30
  const startSec = positive(payload.startSec)
  const length = positive(payload.durationSec) || computeTracksDuration(payload.tracks)
  const endSec = payload.endSec > startSec ? payload.endSec : startSec + length
  const durationSec = Math.max(0, endSec - startSec)
  return {
    totalFrames: Math.max(1, Math.ceil(durationSec * fps - ROUNDING)),
    fps,
    width: positive(payload.targetWidth) || canvasWidth,
    height: positive(payload.targetHeight) || canvasHeight,
    canvasWidth,
    canvasHeight,
    durationSec,
    startSec,
  }
}

export const frameTime = ({ startSec, durationSec, fps }: ExportSurfaceMeta, frame: number) =>
  Math.min(startSec + durationSec, startSec + frame / fps)
