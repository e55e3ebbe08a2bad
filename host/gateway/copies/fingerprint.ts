/*
 * Names a video by a hash of its length and of samples from its start, middle and end, at most 2.5
 * MiB in all, so a renamed file keeps its name.
 */
import { createHash } from 'node:crypto'
import { openFile } from '@/host/ground'

const EDGE = 1024 * 1024
const INNER = 64 * 1024
const INNER_PLACES = 8

/** Tells videos apart by their size and by pieces from all over them, without reading gigabytes. */
export async function fingerprintOf(path: string): Promise<string> {
  const file = await openFile(path)
  try {
    const { size } = await file.stat()
    const hash = createHash('sha256').update(String(size))
    const add = async (at: number, length: number) => {
      const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, at)
      // Near the end of a short file fewer bytes arrive than asked for; the zeros left in the
      // buffer must not count.
      hash.update(buffer.subarray(0, bytesRead))
    }
    await add(0, EDGE)
    for (let place = 1; place <= INNER_PLACES; place++)
      await add(Math.floor((size * place) / (INNER_PLACES + 1)), INNER)
    await add(Math.max(0, size - EDGE), EDGE)
    return hash.digest('hex').slice(0, 32)
  } finally {
    await file.close()
  }
}
