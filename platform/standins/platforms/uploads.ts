import { createHash } from 'node:crypto'

/** A film as it arrives, piece by piece. */
export interface Upload {
  platform: string
  title: string
  description?: string
  visibility: string
  size: number
  bytes: Buffer
  isPublished?: boolean
}

export const digestOf = (bytes: Buffer) => createHash('sha256').update(bytes).digest('hex')

/** Adds a piece where it says it belongs; false when it doesn't follow what is there. */
export function addPiece(upload: Upload, range: string, piece: Buffer): boolean {
  const [, start, end, total] = /^bytes (\d+)-(\d+)\/(\d+)$/.exec(range) ?? []
  const fits =
    Number(start) === upload.bytes.length &&
    Number(end) - Number(start) + 1 === piece.length &&
    Number(total) === upload.size
  if (fits) upload.bytes = Buffer.concat([upload.bytes, piece])
  return fits
}
