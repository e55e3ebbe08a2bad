import { readWholeFile } from '@/host/ground'

interface Box {
  type: string
  data: Buffer
}

/** The boxes that follow each other in a stretch of bytes. */
export function* boxesIn(bytes: Buffer): Generator<Box> {
  for (let at = 0; at + 8 <= bytes.length; ) {
    let size = bytes.readUInt32BE(at)
    let head = 8
    if (size === 1) {
      size = Number(bytes.readBigUInt64BE(at + 8))
      head = 16
    }
    const end = size === 0 ? bytes.length : at + size
    if (end < at + head || end > bytes.length) return
    yield { type: bytes.toString('latin1', at + 4, at + 8), data: bytes.subarray(at + head, end) }
    at = end
  }
}

const find = (bytes: Buffer, type: string) => {
  for (const box of boxesIn(bytes)) if (box.type === type) return box.data
  return undefined
}

/** Reads numbers one after the other; their width may depend on the box's version. */
class Reader {
  constructor(
    readonly bytes: Buffer,
    public at = 0,
  ) {}
  number(width: number): number {
    const value = width ? this.bytes.readUIntBE(this.at + Math.max(0, width - 6), Math.min(6, width)) : 0
    this.at += width
    return value
  }
}

interface Extent {
  fromIndex: boolean
  offset: number
  length: number
}

function locationsOf(iloc: Buffer): Map<number, Extent[]> {
  const version = iloc[0]!
  const reader = new Reader(iloc, 4)
  const [sizes, more] = [reader.number(1), reader.number(1)]
  const [offsetSize, lengthSize, baseSize] = [sizes >> 4, sizes & 15, more >> 4]
  const indexSize = version > 0 ? more & 15 : 0
  const wide = version < 2 ? 2 : 4
  const found = new Map<number, Extent[]>()
  for (let count = reader.number(wide); count > 0; count--) {
    const id = reader.number(wide)
    const fromIndex = version > 0 && (reader.number(2) & 15) === 1
    reader.number(2)
    const base = reader.number(baseSize)
    const extents = Array.from({ length: reader.number(2) }, () => {
      reader.number(indexSize)
      return { fromIndex, offset: base + reader.number(offsetSize), length: reader.number(lengthSize) }
    })
    found.set(id, extents)
  }
  return found
}

function typesOf(iinf: Buffer): Map<number, string> {
  const types = new Map<number, string>()
  for (const { type, data } of boxesIn(iinf.subarray(iinf[0] === 0 ? 6 : 8))) {
    if (type !== 'infe' || data[0]! < 2) continue
    const wide = data[0] === 2 ? 2 : 4
    types.set(data.readUIntBE(4, wide), data.toString('latin1', 6 + wide, 10 + wide))
  }
  return types
}

/** The tiles that a picture is put together from. */
function partsOf(iref: Buffer | undefined, id: number): number[] {
  if (!iref) return []
  const wide = iref[0] === 0 ? 2 : 4
  for (const { type, data } of boxesIn(iref.subarray(4))) {
    const reader = new Reader(data)
    if (type === 'dimg' && reader.number(wide) === id)
      return Array.from({ length: reader.number(2) }, () => reader.number(wide))
  }
  return []
}

function propertiesOf(iprp: Buffer): (id: number) => Box[] {
  const properties = [...boxesIn(find(iprp, 'ipco') ?? Buffer.alloc(0))]
  const byItem = new Map<number, Box[]>()
  const ipma = find(iprp, 'ipma')
  if (ipma) {
    const isWide = Boolean(ipma[3]! & 1)
    const reader = new Reader(ipma, 4)
    for (let count = reader.number(4); count > 0; count--) {
      const id = reader.number(ipma[0]! < 1 ? 2 : 4)
      const indexes = Array.from({ length: reader.number(1) }, () =>
        isWide ? reader.number(2) & 0x7fff : reader.number(1) & 0x7f,
      )
      byItem.set(
        id,
        indexes.flatMap((index) => properties[index - 1] ?? []),
      )
    }
  }
  return (id) => byItem.get(id) ?? []
}

const START = Buffer.from([0, 0, 0, 1])

/** Parameter sets, as a decoder wants them before the first picture. */
function parameterSets(hvcC: Buffer): Buffer[] {
  const reader = new Reader(hvcC, 22)
  const sets: Buffer[] = []
  for (let arrays = reader.number(1); arrays > 0; arrays--) {
    reader.number(1)
    for (let count = reader.number(2); count > 0; count--) {
      const length = reader.number(2)
      sets.push(START, hvcC.subarray(reader.at, reader.at + length))
      reader.at += length
    }
  }
  return sets
}

function withStartCodes(sample: Buffer, lengthSize: number): Buffer[] {
  const units: Buffer[] = []
  const reader = new Reader(sample)
  while (reader.at + lengthSize < sample.length) {
    const length = reader.number(lengthSize)
    units.push(START, sample.subarray(reader.at, reader.at + length))
    reader.at += length
  }
  return units
}

interface HeifPicture {
  /** All tiles, row by row, each a frame of an HEVC stream. */
  stream: Buffer
  /** FFmpeg's filters that make one upright picture of them. */
  filters: string[]
}

/** Takes a photo in HEIF apart, which not every FFmpeg can; null for one that isn't HEVC. */
export async function readHeif(path: string): Promise<HeifPicture | null> {
  const file = await readWholeFile(path)
  const meta = find(file, 'meta')?.subarray(4)
  const [pitm, iloc, iinf, iprp] = ['pitm', 'iloc', 'iinf', 'iprp'].map((type) => meta && find(meta, type))
  if (!meta || !pitm || !iloc || !iinf || !iprp) return null
  const primary = pitm.readUIntBE(4, pitm[0] === 0 ? 2 : 4)
  const locations = locationsOf(iloc)
  const types = typesOf(iinf)
  const properties = propertiesOf(iprp)
  const index = find(meta, 'idat') ?? Buffer.alloc(0)
  const dataOf = (id: number) =>
    Buffer.concat(
      (locations.get(id) ?? []).map(({ fromIndex, offset, length }) =>
        (fromIndex ? index : file).subarray(offset, length ? offset + length : undefined),
      ),
    )

  const isGrid = types.get(primary) === 'grid'
  const tiles = isGrid ? partsOf(find(meta, 'iref'), primary) : [primary]
  if (!tiles.length || tiles.some((id) => types.get(id) !== 'hvc1')) return null
  const stream = tiles.flatMap((id) => {
    const hvcC = properties(id).find(({ type }) => type === 'hvcC')?.data
    return hvcC ? [...parameterSets(hvcC), ...withStartCodes(dataOf(id), (hvcC[21]! & 3) + 1)] : []
  })
  const filters: string[] = []
  if (isGrid) {
    const grid = dataOf(primary)
    const wide = grid[1]! & 1 ? 4 : 2
    const [width, height] = [grid.readUIntBE(4, wide), grid.readUIntBE(4 + wide, wide)]
    filters.push(`tile=${grid[3]! + 1}x${grid[2]! + 1}`, `crop=${width}:${height}:0:0`)
  }
  for (const { type, data } of properties(primary)) {
    if (type === 'irot') for (let turns = data[0]! & 3; turns > 0; turns--) filters.push('transpose=cclock')
    if (type === 'imir') filters.push(data[0]! & 1 ? 'hflip' : 'vflip')
  }
  return { stream: Buffer.concat(stream), filters }
}
