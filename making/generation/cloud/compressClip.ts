import { getFFmpegProcessor } from '@/ui/shell/ffmpeg'

const MEBIBYTE = 1024 ** 2
/** A clip travels within the request; a larger one is made smaller first. */
const LIMIT = 10 * MEBIBYTE

const smallBy = (crf: string) => [
  ...['-vf', 'scale=-2:720', '-c:v', 'libx264', '-preset', 'ultrafast', '-crf', crf],
  ...['-c:a', 'aac', '-b:a', '96k', '-movflags', '+faststart'],
]

const megabytes = (bytes: number) => (bytes / MEBIBYTE).toFixed(1)

/** The files lie in memory under fixed names: one clip after the other. */
let last: Promise<unknown> = Promise.resolve()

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
  const processor = getFFmpegProcessor()
  await processor.load()
  const ffmpeg = processor.ffmpeg!
  onProgress(5)
  const input = `${name}_input.mp4`
  const output = `${name}_compressed.mp4`
  const report = ({ progress }: { progress: number }) =>
    onProgress(Math.min(27, 7 + Math.round(progress * 20)))
  try {
    await ffmpeg.writeFile(input, new Uint8Array(await file.arrayBuffer()))
    onProgress(7)
    ffmpeg.on('progress', report)
    const code = await ffmpeg.exec(['-i', input, ...smallBy(crf), output])
    if (code !== 0) throw new Error('Das Video konnte nicht verkleinert werden.')
    const bytes = (await ffmpeg.readFile(output)) as Uint8Array<ArrayBuffer>
    console.log(`[FFmpeg] Video compressed: ${megabytes(file.size)}MB → ${megabytes(bytes.length)}MB`)
    return new Blob([bytes], { type: 'video/mp4' })
  } finally {
    ffmpeg.off('progress', report)
    for (const path of [input, output]) await ffmpeg.deleteFile(path).catch(() => {})
  }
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
  const work = last.then(() => compress(file, compression, onProgress))
  last = work.catch(() => {})
  return work
}
