import { open } from 'node:fs/promises'

type Read = (at: number, length: number) => Promise<Buffer | null>

interface Size {
  width: number
  height: number
}

/** The parts of a JPEG that say how its picture is stored; three of the numbers between them mean something else. */
const isFrame = (marker: number) => marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker)

async function sizeOfJpeg(read: Read): Promise<Size | null> {
  for (let at = 2; ; ) {
    const part = await read(at, 9)
    if (part?.[0] !== 0xff || part[1] === 0xda) return null
    if (part[1] === 0xff) at++
    else if (isFrame(part[1]!)) return { width: part.readUInt16BE(7), height: part.readUInt16BE(5) }
    else at += 2 + part.readUInt16BE(2)
  }
}

async function sizeOfPng(read: Read): Promise<Size | null> {
  const head = await read(16, 8)
  return head && { width: head.readUInt32BE(0), height: head.readUInt32BE(4) }
}

/**
 * Stored size of a photo of the two usual kinds; null for all others. Starting a program to ask takes longer than
 * copying the photo.
 */
export async function sizeInHead(path: string): Promise<Size | null> {
  const file = await open(path)
  try {
    const read: Read = async (at, length) => {
      const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, at)
      return bytesRead === length ? buffer : null
    }
    const start = (await read(0, 4))?.toString('hex') ?? ''
    const size = start.startsWith('ffd8')
      ? await sizeOfJpeg(read)
      : start === '89504e47'
        ? await sizeOfPng(read)
        : null
    return size?.width && size.height ? size : null
  } finally {
    await file.close()
  }
}
