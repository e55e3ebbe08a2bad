import type { Picture } from '@/common/media'
import type { VideoEngine } from './videoEngines'

/** Whether a clip of this engine begins with exactly the picture that it was given. */
export const keepsFirstFrame = (engine?: VideoEngine | null): boolean =>
  Boolean(engine?.i2v && engine.firstFrameFidelity === 'strong')

export const acceptsStartFrame = (engine?: VideoEngine | null): boolean => Boolean(engine?.i2v)

/** Stands behind the engine's name. */
export const startFrameRejectReason = (engine?: VideoEngine | null): string =>
  acceptsStartFrame(engine)
    ? 'übernimmt ein Startbild nur als Vorlage und hält das erste Bild nicht exakt — die Anschlüsse würden springen'
    : 'kann kein Startbild übernehmen'

export function startFrameParams(
  engine: VideoEngine | null | undefined,
  start?: Picture | null,
  /** Who is in the clip. */
  identity?: Picture | null,
  /** For engines that can end on a given picture. */
  end?: Picture | null,
): Record<string, string> {
  if (!engine) return {}
  if (engine.provider !== 'comfy') return start ? { imageUrl: start.dataUrl } : {}
  return {
    ...(start && { imageBase64: start.base64, imageMimeType: start.mimeType }),
    ...(identity?.base64 &&
      identity.base64 !== start?.base64 && {
        referenceBase64: identity.base64,
        referenceMimeType: identity.mimeType,
      }),
    ...(start && end?.base64 && { endImageBase64: end.base64, endImageMimeType: end.mimeType }),
  }
}
