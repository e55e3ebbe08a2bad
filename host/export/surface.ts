import type { WysiwygExportRequest } from '@/common/export'
import type { ExportTimelinePayload } from '@/common/project'

/** Encoders halve the resolution of colours. */
const even = (length: number) => Math.max(2, Math.round(length) & ~1)

/** The size of the film, and the payload that tells the export page about it when it is not the canvas's. */
export function surfaceOf(
  { width, height, scaleTo, transparent }: Partial<WysiwygExportRequest>,
  payload: ExportTimelinePayload,
) {
  const canvas = payload.canvasSettings
  const isScaled = scaleTo && scaleTo.width > 0 && scaleTo.height > 0
  const [wide, high] = isScaled
    ? [scaleTo.width, scaleTo.height]
    : [Number(width) || canvas?.width || 1920, Number(height) || canvas?.height || 1080]
  const size = { width: even(wide), height: even(high) }
  const timeline = {
    ...payload,
    ...(isScaled && { targetWidth: size.width, targetHeight: size.height }),
    ...(transparent && { transparent }),
  }
  return { ...size, timeline }
}
