import { desktop } from '@/host/bridge'
import { world } from '@/making/world'
import { type FileOnDisk, inPage, isOnDisk, type Sendable } from '@/making/world/media'

export const MEBIBYTE = 1024 ** 2
/** A clip travels within the request; a larger one is made smaller first. */
const LIMIT = 10 * MEBIBYTE

const smallBy = (crf: string) => [
  ...['-vf', 'scale=-2:720', '-c:v', 'libx264', '-preset', 'ultrafast', '-crf', crf],
  ...['-c:a', 'aac', '-b:a', '96k', '-movflags', '+faststart'],
]

export const megabytes = (bytes: number): string => (bytes / MEBIBYTE).toFixed(1)

interface Compression {
  /** Of the files in memory. */
  name: string
  purpose: string
  /** Bytes that need no compressing. */
  limit?: number
  crf?: string
  /** Nobody sees the copy, nor anything that is made of it. */
  isHidden?: boolean
}

async function compress(
  file: File,
  { name, crf = '30' }: Compression,
  onProgress: (percent: number) => void,
): Promise<Blob> {
  onProgress(3)
  const bytes = await world.media.convert(file, {
    name,
    options: smallBy(crf),
    onProgress: (fraction) => onProgress(Math.min(27, 7 + Math.round(fraction * 20))),
  })
  console.log(`[FFmpeg] Video compressed: ${megabytes(file.size)}MB → ${megabytes(bytes.length)}MB`)
  return new Blob([bytes], { type: 'video/mp4' })
}

/** The host's copy of a file on the disk, whatever the size of that. */
async function smallCopyOf(
  { path, name }: FileOnDisk,
  { limit = LIMIT, isHidden }: Compression,
  onProgress: (percent: number) => void,
) {
  const stop = new AbortController()
  const { transcodeForAnalysis } = desktop().ffmpegEncodeAPI
  const copy = await transcodeForAnalysis(
    { inputPath: path, targetBytes: limit, isShown: !isHidden },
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
  return inPage({ path: copy.path, size: copy.size, name, type: 'video/mp4' })
}

/** The clip itself, or a smaller copy that can be sent. */
export async function compressClip(
  file: Sendable,
  compression: Compression,
  onProgress: (percent: number) => void,
): Promise<Blob> {
  const { purpose, limit = LIMIT } = compression
  if (file.size <= limit) return inPage(file)
  console.log(`[FFmpeg] Video is ${megabytes(file.size)}MB — compressing for ${purpose}...`)
  return isOnDisk(file) ? smallCopyOf(file, compression, onProgress) : compress(file, compression, onProgress)
}
