import { world } from '@/making/world'

const MEBIBYTE = 1024 ** 2
/** A clip travels within the request; a larger one is made smaller first. */
const LIMIT = 10 * MEBIBYTE

const smallBy = (crf: string) => [
  ...['-vf', 'scale=-2:720', '-c:v', 'libx264', '-preset', 'ultrafast', '-crf', crf],
  ...['-c:a', 'aac', '-b:a', '96k', '-movflags', '+faststart'],
]

const megabytes = (bytes: number) => (bytes / MEBIBYTE).toFixed(1)

interface Compression {
  /** Of the files in memory. */
  name: string
  purpose: string
  /** Bytes that need no compressing. */
  limit?: number
  crf?: string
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

/** The clip itself, or a smaller copy that can be sent. */
export async function compressClip(
  file: File,
  compression: Compression,
  onProgress: (percent: number) => void,
): Promise<Blob> {
  const { purpose, limit = LIMIT } = compression
  if (file.size <= limit) return file
  console.log(`[FFmpeg] Video is ${megabytes(file.size)}MB — compressing for ${purpose}...`)
  return compress(file, compression, onProgress)
}
