import { tmpdir } from 'node:os'
import { resolve } from 'node:path'
import { isEqualOrUnder } from '@/host/ground'

/** Frames and sound come as bytes; older callers send base64 text. */
export function toBinaryPayload(data: unknown): Buffer {
  if (typeof data === 'string') return Buffer.from(data, 'base64')
  if (Buffer.isBuffer(data)) return data
  if (ArrayBuffer.isView(data)) return Buffer.from(data.buffer, data.byteOffset, data.byteLength)
  return Buffer.from(data as number[])
}

/** A folder that lies inside of the system's temporary folder, or an error. */
export function insideTemp(folder: unknown, refusal: string): string {
  const path = resolve(String(folder ?? ''))
  if (!isEqualOrUnder(path, tmpdir()) || isEqualOrUnder(tmpdir(), path)) throw new Error(refusal)
  return path
}
