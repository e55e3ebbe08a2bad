import type { Size } from '@/common/geometry'
import { inFile, partsOfJpeg, type Read } from './head'

/** The parts of a JPEG that say how its picture is stored; three of the numbers between them mean something else. */
const isFrame = (marker: number) => marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker)

async function sizeOfJpeg(read: Read): Promise<Size | null> {
  for await (const { marker, at } of partsOfJpeg(read)) {
    const frame = isFrame(marker) && (await read(at, 5))
    if (frame) return { width: frame.readUInt16BE(3), height: frame.readUInt16BE(1) }
  }
  return null
}

async function sizeOfPng(read: Read): Promise<Size | null> {
  const head = await read(16, 8)
  return head && { width: head.readUInt32BE(0), height: head.readUInt32BE(4) }
}

/** Moving ones begin with their whole size, which not every FFmpeg reads. */
async function sizeOfMovingWebp(read: Read): Promise<Size | null> {
  const head = await read(12, 18)
  if (head?.toString('latin1', 0, 4) !== 'VP8X' || !(head[8]! & 2)) return null
  return { width: head.readUIntLE(12, 3) + 1, height: head.readUIntLE(15, 3) + 1 }
}

const READERS: readonly [start: string, reader: (read: Read) => Promise<Size | null>][] = [
  ['ffd8', sizeOfJpeg],
  ['89504e47', sizeOfPng],
  ['52494646', sizeOfMovingWebp],
]

/**
 * Stored size of a photo of the usual kinds; null for all others. Starting a program to ask takes longer than
 * copying the photo.
 */
export const sizeInHead = (path: string): Promise<Size | null> =>
  inFile(path, async (read) => {
    const start = (await read(0, 4))?.toString('hex') ?? ''
    const size = await READERS.find(([known]) => start.startsWith(known))?.[1](read)
    return size?.width && size.height ? size : null
  })
