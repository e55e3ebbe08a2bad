import { desktop } from '@/host/bridge'

/** Parts of a film at which it is looked at; titles and credits are no look. */
const SHARES = [0.15, 0.4, 0.65, 0.85]
const LARGEST_PX = 768

interface Looked {
  kind: 'image' | 'video'
  sourcePath: string
}

export interface LookFrame {
  t: number
  base64: string
}

/** Some pictures of a film, or the picture itself. */
export async function lookFramesOf({ kind, sourcePath }: Looked): Promise<LookFrame[]> {
  const { ffmpeg, ffmpegEncodeAPI } = desktop()
  const facts = await ffmpeg.getMetadata(sourcePath)
  if (!facts.success) throw new Error(facts.error)
  const { duration, width = 0, height = 0 } = facts
  const scale = Math.min(1, LARGEST_PX / Math.max(width, height, 1))
  const size = width && height ? { width: Math.round(width * scale), height: Math.round(height * scale) } : {}
  const frames: LookFrame[] = []
  for (const t of kind === 'image' ? [0] : SHARES.map((share) => share * duration)) {
    const frame = await ffmpegEncodeAPI.extractFrame(sourcePath, { atS: t, ...size })
    if (frame.success && frame.base64) frames.push({ t, base64: frame.base64 })
  }
  if (frames.length === 0) throw new Error('Aus der Datei lässt sich kein Bild lesen.')
  return frames
}
