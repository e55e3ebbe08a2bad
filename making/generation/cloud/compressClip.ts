import { desktop } from '@/host/bridge'
import { type FileOnDisk, inPage, isOnDisk, type Sendable, withFileOnDisk } from '@/making/world/media'

export const MEBIBYTE = 1024 ** 2
const LIMIT = 10 * MEBIBYTE

export const megabytes = (bytes: number): string => (bytes / MEBIBYTE).toFixed(1)

interface Compression {
  purpose: string
  /** Bytes that the service takes. */
  limit?: number
  /** Pictures a second that it takes. */
  mostFps?: number
  /** Nobody sees the copy, nor anything that is made of it. */
  isHidden?: boolean
}

type OnPercent = (percent: number) => void

async function copyOf(
  { path, name }: FileOnDisk,
  { limit = LIMIT, mostFps, isHidden }: Compression,
  onProgress: OnPercent,
): Promise<FileOnDisk> {
  const stop = new AbortController()
  const { transcodeForAnalysis } = desktop().ffmpegEncodeAPI
  const copy = await transcodeForAnalysis(
    { inputPath: path, targetBytes: limit, isShown: !isHidden, mostFps },
    {
      signal: stop.signal,
      onProgress({ percent }) {
        // Who has stopped the tool says so here.
        try {
          onProgress(Math.min(27, 7 + Math.round(percent / 5)))
        } catch (reason) {
          stop.abort(reason)
        }
      },
    },
  ).catch((error) => {
    stop.signal.throwIfAborted()
    throw error
  })
  return { path: copy.path, size: copy.size, name, type: 'video/mp4' }
}

/** The clip itself, or a copy that the service takes, as good as that allows. */
export async function fittingClip(
  file: Sendable,
  compression: Compression,
  onProgress: OnPercent,
): Promise<Sendable> {
  const { purpose, limit = LIMIT, mostFps } = compression
  const isLarge = file.size > limit
  if (!isLarge && (!mostFps || !isOnDisk(file))) return file
  if (isLarge) console.log(`[FFmpeg] Video is ${megabytes(file.size)}MB — compressing for ${purpose}...`)
  return withFileOnDisk(file, (film) => copyOf(film, compression, onProgress))
}

/** The same for a request that carries it. */
export const compressClip = async (
  file: Sendable,
  compression: Compression,
  onProgress: OnPercent,
): Promise<Blob> => inPage(await fittingClip(file, compression, onProgress))
