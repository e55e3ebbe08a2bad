import { orThrow } from '@/common/results'
import { desktop } from '@/host/bridge'
import { pickLookFrames, type ReferenceStory } from '@/making/script'

/** Parts of a film at which it is looked at while nothing is known of it; titles and credits are no look. */
const SHARES = [0.15, 0.4, 0.65, 0.85]
const LARGEST_PX = 768
/** Captions that are burned into a film stand at its bottom. */
const CAPTIONS = 0.18

interface Looked {
  kind: 'image' | 'video'
  sourcePath: string
}

export interface LookFrame {
  t: number
  /** How near the camera is. */
  role: string
  base64: string
  mimeType: string
}

/** Cuts small pictures out of a film, or makes a picture small. */
export async function frameCutter({ kind, sourcePath }: Looked) {
  const { ffmpeg, ffmpegEncodeAPI } = desktop()
  const { duration, width = 0, height = 0 } = orThrow(await ffmpeg.getMetadata(sourcePath))
  const cropBottom = kind === 'image' ? 0 : CAPTIONS
  const scale = Math.min(1, LARGEST_PX / Math.max(width, height, 1))
  const size = width &&
    height && { width: Math.round(width * scale), height: Math.round(height * scale * (1 - cropBottom)) }
  const options = { ...(cropBottom && { cropBottom }), ...size }
  return {
    duration,
    cut: (atS: number) => ffmpegEncodeAPI.extractFrame(sourcePath, { atS, ...options }),
  }
}

/** Pictures that show how a film looks, from far and near; a picture shows itself. */
export async function lookFramesOf(
  looked: Looked,
  story: ReferenceStory | null,
  warn: (message: string) => void,
): Promise<LookFrame[]> {
  if (!looked.sourcePath) {
    warn(
      'Look-Bilder der Referenz: die Referenz hat keinen Dateipfad mehr — der Look wird nur aus dem Text der Analyse gelesen.',
    )
    return []
  }
  const { duration, cut } = await frameCutter(looked)
  const picked = story ? pickLookFrames(story) : []
  let moments: { t: number; role: string }[] = picked
  if (looked.kind === 'image') moments = [{ t: 0, role: 'medium' }]
  else if (picked.length === 0) moments = SHARES.map((share) => ({ t: share * duration, role: 'extra' }))
  const frames: LookFrame[] = []
  const missed: string[] = []
  for (const { t, role } of moments) {
    const frame = await cut(t)
    if (frame.success && frame.base64)
      frames.push({ t, role, base64: frame.base64, mimeType: frame.mimeType || 'image/jpeg' })
    else missed.push(`${role} bei ${t.toFixed(1)} s: ${frame.success ? 'kein Bild' : frame.error}`)
  }
  if (missed.length > 0) warn(`Look-Bilder der Referenz — nicht geschnitten: ${missed.join('; ')}.`)
  return frames
}
