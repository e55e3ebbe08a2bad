import { openFile } from '@/host/ground'

/** A piece of a file; null behind its end. */
export type Read = (at: number, length: number) => Promise<Buffer | null>

/** Looks into a file without reading all of it. */
export async function inFile<T>(path: string, look: (read: Read) => Promise<T>): Promise<T> {
  const file = await openFile(path)
  const read: Read = async (at, length) => {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, at)
    return bytesRead === length ? buffer : null
  }
  return look(read).finally(() => file.close())
}

/** The first bytes of a file, or all of a shorter one. */
export async function headOf(path: string, length: number): Promise<Buffer> {
  const file = await openFile(path)
  const { buffer, bytesRead } = await file
    .read(Buffer.alloc(length), 0, length, 0)
    .finally(() => file.close())
  return buffer.subarray(0, bytesRead)
}

/** The parts of a JPEG before its picture, with the place where their content begins. */
export async function* partsOfJpeg(read: Read): AsyncGenerator<{ marker: number; at: number }> {
  for (let at = 2; ; ) {
    const part = await read(at, 4)
    if (part?.[0] !== 0xff || part[1] === 0xda) return
    if (part[1] === 0xff) {
      at++
      continue
    }
    yield { marker: part[1]!, at: at + 4 }
    at += 2 + part.readUInt16BE(2)
  }
}
