import { loadImage, toJpeg, withVideoFrame } from '@/ui/pictures'

const WAIT_MS = 8000
const WIDTH = 160
const LEAST_HEIGHT = 60
const QUALITY = 0.85

export interface Size {
  w: number
  h: number
}

/** Gives a file an address for as long as somebody looks at it. */
async function withAddress<Value>(file: Blob, look: (address: string) => Promise<Value>): Promise<Value> {
  const address = URL.createObjectURL(file)
  try {
    return await look(address)
  } finally {
    URL.revokeObjectURL(address)
  }
}

function thumbnail(source: CanvasImageSource, { w, h }: Size): string | null {
  const shape = w > 0 && h > 0 ? h / w : 9 / 16
  return toJpeg(source, WIDTH, Math.max(LEAST_HEIGHT, Math.round(WIDTH * shape)), QUALITY)
}

/** What a video says of itself, with a picture of its beginning; null when it can't be read in time. */
const readVideo = (file: Blob) =>
  withAddress(file, (address) =>
    withVideoFrame(
      address,
      (video) => {
        const size = { w: video.videoWidth, h: video.videoHeight }
        const duration = Number.isFinite(video.duration) ? video.duration : 0
        return { size, duration, thumbnail: thumbnail(video, size) }
      },
      { at: (duration) => Math.min(0.5, (duration || 1) / 2), timeoutMs: WAIT_MS },
    ),
  )

/** The address of an early frame: the caller's own to release, or a data address. */
export async function captureVideoThumbnail(file: Blob, { asDataUrl = false } = {}): Promise<string | null> {
  const picture = (await readVideo(file))?.thumbnail ?? null
  if (!picture || asDataUrl) return picture
  return URL.createObjectURL(await (await fetch(picture)).blob())
}

export const captureImageThumbnail = (file: Blob): Promise<string | null> =>
  withAddress(file, async (address) => {
    const image = await loadImage(address, WAIT_MS)
    return image && thumbnail(image, { w: image.naturalWidth, h: image.naturalHeight })
  })

/** In seconds, 0 when it is not known. */
export const readVideoDuration = async (file: Blob): Promise<number> => (await readVideo(file))?.duration ?? 0

export async function readVideoSize(file: Blob): Promise<Size | null> {
  const size = (await readVideo(file))?.size
  return size && size.w > 0 && size.h > 0 ? size : null
}
