import { commonsPictureFor, PICTURE_TYPES, type PictureKind, pictureKind } from '@/common/media'
import type { FetchBytes } from '@/making/lookup'
import type { RasterFile, Rasterize } from './draw'

type Bytes = Uint8Array<ArrayBuffer>

interface RasterOptions {
  fetchBytes?: FetchBytes | null
  rasterize?: Rasterize | null
  /** What stays as it is. */
  keep?: readonly PictureKind[]
  /** Of a drawing or a scan that Wikimedia makes a picture of. */
  width?: number
}

const RASTER: readonly PictureKind[] = ['png', 'jpeg']
/** Few programs read these. */
const UNREADABLE: readonly PictureKind[] = ['svg', 'avif', 'heic']

const typeOf = (kind: PictureKind): string | undefined =>
  kind === 'unknown' ? undefined : PICTURE_TYPES[kind]

async function drawnByWikimedia(
  url: string,
  width: number,
  fetchBytes: FetchBytes | null,
): Promise<RasterFile | null> {
  const address = commonsPictureFor(url, width)
  const answer = address && fetchBytes ? await fetchBytes(address).catch(() => null) : null
  if (!answer?.ok) return null
  const kind = pictureKind(answer.bytes)
  return RASTER.includes(kind) ? { bytes: answer.bytes, type: typeOf(kind)! } : null
}

/**
 * Makes a picture of pixels of whatever the web gives, and tells what kind that was; fails for what nobody can turn into
 * one.
 */
export async function rasterPicture(
  { bytes, contentType = '', url = '' }: { bytes: Bytes; contentType?: string; url?: string },
  { fetchBytes = null, rasterize = null, keep = RASTER, width = 960 }: RasterOptions = {},
) {
  const kind = pictureKind(bytes, contentType)
  const type = typeOf(kind)
  if (type && keep.includes(kind)) return { bytes, type, kind, converted: false }
  const made =
    (await drawnByWikimedia(url, width, fetchBytes)) ||
    (await rasterize?.(bytes, type ?? (contentType || 'image/png')).catch(() => null))
  if (made && made.bytes.length > 0)
    return { bytes: made.bytes, type: made.type || 'image/png', kind, converted: true }
  if (!type) {
    const [said = ''] = contentType.split(';')
    return { bytes, type: said.startsWith('image/') ? said.trim() : 'image/jpeg', kind, converted: false }
  }
  if (!UNREADABLE.includes(kind)) return { bytes, type, kind, converted: false }
  throw new Error(`Bild ist ${kind.toUpperCase()}, kein Rasterbild, und konnte nicht umgewandelt werden`)
}
