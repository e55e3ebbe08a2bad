/*
 * Hashes a file as a stream, so memory use stays near one piece however large the file is.
 */
import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'

const PIECE = 4 * 1024 ** 2

/** The digest of a file of any size, read in pieces. */
export async function sha256File(
  path: string,
  onProgress?: (fraction: number) => void,
  signal?: AbortSignal,
): Promise<string> {
  const { size } = await stat(path)
  const hash = createHash('sha256')
  let read = 0
  for await (const piece of createReadStream(path, { highWaterMark: PIECE, signal })) {
    hash.update(piece)
    read += piece.length
    // The size was taken before reading, so a file growing meanwhile reports fractions above 1.
    if (size > 0) onProgress?.(read / size)
  }
  return hash.digest('hex')
}
