import { stat } from 'node:fs/promises'
import { inFile } from '../still/head'

const LOOKS = 32
/** Recorders write down their clock ten times a second. */
const LOOK_BYTES = 512 * 1024
const SYNC = 0x47
/** Packets of cameras have a time of their own in front. */
const PACKETS = [188, 192]

/** The first time that a recorder wrote into a stretch of an MPEG stream, in ticks; null where there is none. */
function clockIn(bytes: Buffer): number | null {
  const length = PACKETS.find((size) =>
    [1, 2, 3].every((i) => bytes[startOf(bytes, size) + i * size] === SYNC),
  )
  if (!length) return null
  for (let at = startOf(bytes, length); at + length <= bytes.length; at += length)
    if (bytes[at + 3]! & 0x20 && bytes[at + 4]! > 6 && bytes[at + 5]! & 0x10)
      return bytes.readUInt32BE(at + 6)
  return null
}

const startOf = (bytes: Buffer, size: number) =>
  bytes.subarray(0, size).findIndex((byte, at) => byte === SYNC && bytes[at + size] === SYNC)

/** Whether an MPEG stream was put together from several recordings, each with times from its own beginning. */
export async function isJoined(path: string): Promise<boolean> {
  const { size } = await stat(path)
  const length = Math.min(LOOK_BYTES, Math.ceil(size / LOOKS))
  return inFile(path, async (read) => {
    let last = 0
    for (let look = 0; look < LOOKS; look++) {
      const bytes = await read(Math.floor(((size - length) * look) / (LOOKS - 1)), length)
      const clock = bytes && clockIn(bytes)
      if (clock === null) continue
      if (clock < last) return true
      last = clock
    }
    return false
  })
}
