/*
 * Runs FFmpeg with raw video on its standard output and cuts the stream of bytes into whole
 * pictures, which go to take in their order.
 */
import { ffmpegOutput } from '@/host/media'

const BYTES = { gray: 1, rgb24: 3 }

/** Reads pictures of one size, one after the other. The filter comes last among the arguments. */
export async function readPictures(
  reading: readonly string[],
  { width, height, format }: { width: number; height: number; format: keyof typeof BYTES },
  take: (picture: Uint8Array) => void,
  signal: AbortSignal,
  onError?: (text: string) => void,
): Promise<void> {
  const size = width * height * BYTES[format]
  let picture = new Uint8Array(size)
  let filled = 0
  const arguments_ = ['-v', 'error', ...reading.slice(0, -1), `${reading.at(-1)},format=${format}`]
  await ffmpegOutput([...arguments_, '-f', 'rawvideo', 'pipe:1'], {
    signal,
    onError,
    onOutput(chunk) {
      for (let at = 0; at < chunk.length; ) {
        // Chunks don't end where pictures do: with a size of 100 and 60 bytes filled, a chunk of
        // 150 gives parts of 40, 100 and 10.
        const part = chunk.subarray(at, at + size - filled)
        picture.set(part, filled)
        filled += part.length
        at += part.length
        if (filled < size) break
        take(picture)
        // A new array each time, since take may keep the one it got.
        picture = new Uint8Array(size)
        filled = 0
      }
    },
  })
}

export const readGray = (
  reading: readonly string[],
  size: { width: number; height: number },
  ...rest: [take: (picture: Uint8Array) => void, signal: AbortSignal, onError?: (text: string) => void]
) => readPictures(reading, { ...size, format: 'gray' }, ...rest)
