import { type FileHandle, open } from 'node:fs/promises'
import { crc32 } from 'node:zlib'
import { openFile } from '@/host/ground'

const MOST = 0xffff_ffff
/** Names are UTF-8. */
const FLAGS = 0x0800

/** Made on Unix, by version 4.5: of all others, some programs read the names in an old alphabet. */
const MADE_BY = (3 << 8) | 45
/** What belongs to it: modes, and that of folders also as DOS has it. */
const [FILE_MODE, FOLDER_MODE] = [0o100644 * 2 ** 16, 0o40755 * 2 ** 16 + 0x10]
/** Ends the name of a folder. */
const SLASH = 0x2f

/** Bytes that are read at once. */
const PIECE = 1024 * 1024

/** A file from its beginning on. The next piece is read while one is used, which is overwritten then. */
async function* piecesOf(file: FileHandle) {
  let [next, other] = [Buffer.allocUnsafe(PIECE), Buffer.allocUnsafe(PIECE)]
  const read = () => {
    const reading = file.read(next, 0, PIECE, null)
    reading.catch(() => {}) // told when it is its turn
    return reading
  }
  for (let reading = read(); ; ) {
    const piece = next.subarray(0, (await reading).bytesRead)
    if (!piece.length) return
    ;[next, other] = [other, next]
    reading = read()
    yield piece
  }
}

interface Entry {
  name: Buffer
  crc: number
  size: number
  at: number
  time: number
}

/** Date and time as the format keeps them, in steps of two seconds since 1980. */
function dosTime(date: Date): number {
  const day =
    ((Math.max(1980, date.getFullYear()) - 1980) << 9) | ((date.getMonth() + 1) << 5) | date.getDate()
  const time = (date.getHours() << 11) | (date.getMinutes() << 5) | (date.getSeconds() >> 1)
  return ((day << 16) | time) >>> 0
}

const numbers = (...values: [value: number, bytes: 2 | 4 | 8][]) => {
  const buffer = Buffer.alloc(values.reduce((sum, [, bytes]) => sum + bytes, 0))
  let at = 0
  for (const [value, bytes] of values) {
    if (bytes === 8) buffer.writeBigUInt64LE(BigInt(value), at)
    else buffer.writeUIntLE(value, at, bytes)
    at += bytes
  }
  return buffer
}

/** The longer numbers of large files stand in a field of their own. */
const longField = (...values: number[]) =>
  values.length
    ? Buffer.concat([
        numbers([1, 2], [values.length * 8, 2]),
        numbers(...values.map((v): [number, 8] => [v, 8])),
      ])
    : Buffer.alloc(0)

/** Writes an archive without packing anything smaller: media can't be. Files may be of any size. */
export class ZipWriter {
  private readonly entries: Entry[] = []
  private at = 0

  private constructor(private readonly file: FileHandle) {}

  static create = async (path: string) => new ZipWriter(await open(path, 'w'))

  /** One write may take only a part: the last room of a disk, for example. */
  private async write(data: Buffer, at: number) {
    for (let done = 0; done < data.length; )
      done += (await this.file.write(data, done, data.length - done, at + done)).bytesWritten
  }

  private async append(data: Buffer) {
    await this.write(data, this.at)
    this.at += data.length
  }

  private header({ name, crc, size, time }: Entry, isLong: boolean): Buffer {
    const short = isLong ? MOST : size
    const extra = isLong ? longField(size, size) : Buffer.alloc(0)
    return Buffer.concat([
      numbers([0x04034b50, 4], [isLong ? 45 : 20, 2], [FLAGS, 2], [0, 2], [time, 4], [crc, 4]),
      numbers([short, 4], [short, 4], [name.length, 2], [extra.length, 2]),
      ...[name, extra],
    ])
  }

  addFolder = (name: string) => this.add(`${name}/`, [], 0)

  /** A source that can't be opened leaves the archive as it was. */
  async addFile(name: string, source: string, onBytes?: (bytes: number) => void) {
    const file = await openFile(source)
    try {
      const { size, mtime } = await file.stat()
      await this.add(name, piecesOf(file), size, mtime, onBytes)
    } finally {
      await file.close()
    }
  }

  addText = (name: string, text: string) => this.add(name, [Buffer.from(text)], 0)

  private async add(
    name: string,
    pieces: AsyncIterable<Buffer> | Buffer[],
    /** As it is known before. */
    size: number,
    changedAt = new Date(),
    onBytes: (bytes: number) => void = () => {},
  ) {
    const entry: Entry = {
      name: Buffer.from(name),
      crc: 0,
      size: 0,
      at: this.at,
      time: dosTime(changedAt),
    }
    const isLong = size >= MOST
    await this.append(this.header(entry, isLong))
    for await (const chunk of pieces) {
      entry.crc = crc32(chunk, entry.crc)
      entry.size += chunk.length
      await this.append(chunk)
      onBytes(chunk.length)
    }
    if (!isLong && entry.size >= MOST)
      throw new Error(
        `„${name}“ wird gerade noch geschrieben. Archiviere das Projekt, wenn die Datei fertig ist.`,
      )
    // Only now are they known.
    const header = this.header(entry, isLong)
    await this.write(header, entry.at)
    this.entries.push(entry)
  }

  /** Writes the list of contents, without which there is no archive. */
  async finish() {
    const start = this.at
    for (const { name, crc, size, at, time } of this.entries) {
      const extra = longField(...(size >= MOST ? [size, size] : []), ...(at >= MOST ? [at] : []))
      const short = size >= MOST ? MOST : size
      const mode = name.at(-1) === SLASH ? FOLDER_MODE : FILE_MODE
      await this.append(
        Buffer.concat([
          numbers(
            [0x02014b50, 4],
            [MADE_BY, 2],
            [extra.length ? 45 : 20, 2],
            [FLAGS, 2],
            [0, 2],
            [time, 4],
            [crc, 4],
          ),
          numbers([short, 4], [short, 4], [name.length, 2], [extra.length, 2], [0, 2], [0, 2], [0, 2]),
          numbers([mode, 4], [Math.min(at, MOST), 4]),
          ...[name, extra],
        ]),
      )
    }
    const [count, length, end] = [this.entries.length, this.at - start, this.at]
    if (count >= 0xffff || end >= MOST) {
      await this.append(
        Buffer.concat([
          numbers([0x06064b50, 4], [44, 8], [45, 2], [45, 2], [0, 4], [0, 4]),
          numbers([count, 8], [count, 8], [length, 8], [start, 8]),
          numbers([0x07064b50, 4], [0, 4], [end, 8], [1, 4]),
        ]),
      )
    }
    const most = Math.min(count, 0xffff)
    await this.append(
      Buffer.concat([
        numbers([0x06054b50, 4], [0, 2], [0, 2], [most, 2], [most, 2]),
        numbers([Math.min(length, MOST), 4], [Math.min(start, MOST), 4], [0, 2]),
      ]),
    )
    // Who is told that it is whole may pull out the disk, or delete the project.
    await this.file.sync()
    await this.file.close()
  }

  close = () => this.file.close().catch(() => {})
}
