import { open } from 'node:fs/promises'

/** One stereo sample of 16 bits is four bytes, which move as one number. */
const SAMPLE_BYTES = 4
const CHUNK_BYTES = 1024 * 1024

/** Reads raw 16-bit stereo sound from its end to its start. */
export async function* reversedSamples(path: string): AsyncGenerator<Buffer> {
  const file = await open(path)
  try {
    const { size } = await file.stat()
    let end = size - (size % SAMPLE_BYTES)
    while (end > 0) {
      const length = Math.min(CHUNK_BYTES, end)
      end -= length
      const samples = new Int32Array(length / SAMPLE_BYTES)
      const bytes = Buffer.from(samples.buffer)
      await file.read(bytes, 0, length, end)
      samples.reverse()
      yield bytes
    }
  } finally {
    await file.close()
  }
}
