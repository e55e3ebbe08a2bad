import { type MediumFacts, type Thumbnail, world } from '@/making/world'
import { asPixels } from '@/making/world/media'

const WAIT_MS = 8000
const WIDTH = 160
const LEAST_HEIGHT = 60
const QUALITY = 0.85

function thumbnail({ width, height }: { width: number; height: number }): Thumbnail {
  const shape = width > 0 && height > 0 ? height / width : 9 / 16
  return { width: WIDTH, height: Math.max(LEAST_HEIGHT, Math.round(WIDTH * shape)), quality: QUALITY }
}

/** What a file says of itself, with a picture of its beginning; null when it can't be read in time. */
export async function readFacts(file: Blob, kind: 'image' | 'video'): Promise<MediumFacts | null> {
  const picture = await asPixels(file).catch(() => null)
  if (!picture) return null
  const address = URL.createObjectURL(picture)
  const facts = world.media.read(address, kind, {
    at: (duration) => Math.min(0.5, (duration || 1) / 2),
    thumbnail,
    timeoutMs: WAIT_MS,
  })
  return facts.finally(() => URL.revokeObjectURL(address))
}

/** The address of an early frame: the caller's own to release, or a data address. */
export async function captureVideoThumbnail(file: Blob, { asDataUrl = false } = {}): Promise<string | null> {
  const picture = (await readFacts(file, 'video'))?.thumbnail ?? null
  if (!picture || asDataUrl) return picture
  return URL.createObjectURL(await (await fetch(picture)).blob())
}
