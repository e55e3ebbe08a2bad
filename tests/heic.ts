import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { boxesIn } from '@/host/media/still/heif'

const u8 = (...values: number[]) => Buffer.from(values)
const u16 = (value: number) => u8(value >> 8, value & 255)
const u32 = (value: number) => Buffer.concat([u16(value >>> 16), u16(value & 65_535)])
const box = (type: string, ...parts: Buffer[]) => {
  const data = Buffer.concat(parts)
  return Buffer.concat([u32(data.length + 8), Buffer.from(type, 'latin1'), data])
}
const full = (type: string, ...parts: Buffer[]) => box(type, u32(0), ...parts)

const PATH = ['moov', 'trak', 'mdia', 'minf', 'stbl', 'stsd']

/** One picture as an HEVC frame, with what a decoder has to know before. */
function encoded(picture: string, crop: string, folder: string) {
  const path = join(folder, 'tile.mp4')
  const coder = ['-c:v', 'libx265', '-crf', '8', '-pix_fmt', 'yuv420p', '-tag:v', 'hvc1']
  const quiet = ['-x265-params', 'log-level=none:info=0:keyint=1']
  execFileSync('ffmpeg', ['-v', 'error', '-y', '-i', picture, '-vf', crop, ...coder, ...quiet, path])
  const file = readFileSync(path)
  let inside: Buffer = file
  for (const type of PATH) inside = [...boxesIn(inside)].find((found) => found.type === type)!.data
  const entry = [...boxesIn(inside.subarray(8))][0]!.data
  const hvcC = [...boxesIn(entry.subarray(78))].find(({ type }) => type === 'hvcC')!.data
  const data = [...boxesIn(file)].find(({ type }) => type === 'mdat')!.data
  return { hvcC, data }
}

/** Writes a photo as phones do, whole or in tiles. */
export function heicOf(picture: string, path: string, { columns = 1, rows = 1 } = {}) {
  const folder = mkdtempSync(join(tmpdir(), 'zerquill-heic-'))
  try {
    const tiles = Array.from({ length: columns * rows }, (_, i) => {
      const [x, y] = [i % columns, Math.floor(i / columns)]
      return encoded(picture, `crop=iw/${columns}:ih/${rows}:iw/${columns}*${x}:ih/${rows}*${y}`, folder)
    })
    const png = readFileSync(picture)
    const [width, height] = [png.readUInt32BE(16), png.readUInt32BE(20)]
    const isGrid = tiles.length > 1
    const ids = tiles.map((_, i) => i + 1)
    const gridId = tiles.length + 1
    const grid = Buffer.concat([u8(0, 0, rows - 1, columns - 1), u16(width), u16(height)])
    const items = [...ids.map((id) => [id, 'hvc1'] as const), ...(isGrid ? [[gridId, 'grid'] as const] : [])]
    const metaOf = (dataAt: number) => {
      let at = dataAt
      const places = [...tiles.map(({ data }) => data), ...(isGrid ? [grid] : [])].map((data, i) => {
        const place = Buffer.concat([u16(i + 1), u16(0), u16(1), u32(at), u32(data.length)])
        at += data.length
        return place
      })
      const infos = items.map(([id, type]) =>
        box('infe', u32(2 << 24), u16(id), u16(0), Buffer.from(type, 'latin1'), u8(0)),
      )
      return full(
        'meta',
        full('hdlr', u32(0), Buffer.from('pict'), Buffer.alloc(13)),
        full('pitm', u16(isGrid ? gridId : 1)),
        full('iinf', u16(items.length), ...infos),
        ...(isGrid ? [full('iref', box('dimg', u16(gridId), u16(ids.length), ...ids.map(u16)))] : []),
        box(
          'iprp',
          box('ipco', ...tiles.map(({ hvcC }) => box('hvcC', hvcC))),
          full('ipma', u32(ids.length), ...ids.map((id) => Buffer.concat([u16(id), u8(1, 0x80 | id)]))),
        ),
        full('iloc', u8(0x44, 0x00), u16(places.length), ...places),
      )
    }
    const head = box('ftyp', Buffer.from('heic'), u32(0), Buffer.from('mif1heic'))
    const dataAt = head.length + metaOf(0).length + 8
    const data = box('mdat', ...tiles.map(({ data }) => data), ...(isGrid ? [grid] : []))
    writeFileSync(path, Buffer.concat([head, metaOf(dataAt), data]))
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}
