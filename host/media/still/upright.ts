import { inFile, partsOfJpeg, type Read } from './head'

/** The note in which cameras and scanners say how they were held. */
const TURN = 274
const UNTURNED = 1

/** Looks through the notes that begin here. */
async function turnAt(read: Read, start: number): Promise<number> {
  const head = await read(start, 8)
  const isLittle = head?.toString('latin1', 0, 2) === 'II'
  const number = (bytes: Buffer, at: number, width: 2 | 4) =>
    isLittle ? bytes.readUIntLE(at, width) : bytes.readUIntBE(at, width)
  if (!head || number(head, 2, 2) !== 42) return UNTURNED
  const first = start + number(head, 4, 4)
  const count = await read(first, 2)
  const entries = count && (await read(first + 2, 12 * number(count, 0, 2)))
  for (let at = 0; entries && at < entries.length; at += 12)
    if (number(entries, at, 2) === TURN) return number(entries, at + 8, 2)
  return UNTURNED
}

async function turnOf(read: Read): Promise<number> {
  const start = (await read(0, 2))?.toString('latin1')
  if (start === 'II' || start === 'MM') return turnAt(read, 0)
  if (start === '\xff\xd8')
    for await (const { marker, at } of partsOfJpeg(read))
      if (marker === 0xe1 && (await read(at, 4))?.toString('latin1') === 'Exif') return turnAt(read, at + 6)
  return UNTURNED
}

/** What brings a picture upright, by how its camera was held. */
const UPRIGHT: Readonly<Record<number, readonly string[]>> = {
  2: ['hflip'],
  3: ['hflip', 'vflip'],
  4: ['vflip'],
  5: ['transpose=cclock_flip'],
  6: ['transpose=clock'],
  7: ['transpose=clock_flip'],
  8: ['transpose=cclock'],
}

/** Photos are turned by these filters alone: FFmpeg itself does it for some kinds only. */
export const AS_STORED = ['-noautorotate']

interface Upright {
  filters: readonly string[]
  /** Its height is what is stored as its width. */
  isOnSide: boolean
}

export async function uprightPicture(path: string): Promise<Upright> {
  const turn = await inFile(path, turnOf).catch(() => UNTURNED)
  return { filters: UPRIGHT[turn] ?? [], isOnSide: turn > 4 && turn < 9 }
}
