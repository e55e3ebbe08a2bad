import { pictureIn } from '@/common/media'
import { world } from '@/making/world'

type Bytes = Uint8Array<ArrayBuffer>

const QUALITY = 0.85

async function encoded(
  picture: ImageBitmap,
  { width, height, type, ground }: { width: number; height: number; type: string; ground?: string },
): Promise<Blob | null> {
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d')!
  if (ground) {
    context.fillStyle = ground
    context.fillRect(0, 0, width, height)
  }
  context.drawImage(picture, 0, 0, width, height)
  return canvas.convertToBlob({ type, quality: QUALITY }).catch(() => null)
}

export interface RasterFile {
  bytes: Bytes
  type: string
}

export type Rasterize = (bytes: Bytes, type: string) => Promise<RasterFile>

export async function canvasRasterize(
  bytes: Bytes,
  type: string,
  { minWidth = 1280 }: { minWidth?: number } = {},
): Promise<RasterFile> {
  const picture = await world.media.decode(new Blob([bytes], { type }), { minWidth })
  if (!picture) throw new Error('Bild nicht lesbar')
  const { width, height } = picture
  const file = await encoded(picture, { width, height, type: 'image/png' }).finally(() => picture.close())
  if (!file?.size) throw new Error('Bild nicht zeichenbar')
  return { bytes: new Uint8Array(await file.arrayBuffer()), type: 'image/png' }
}

/**
 * A picture that is small enough to be looked at, with the size it really has; null when it can't be decoded or drawn.
 * What is transparent turns white.
 */
export async function shrink(file: Blob, maxWidth: number) {
  const picture = await world.media.decode(file)
  if (!picture) return null
  const { width, height } = picture
  const small = Math.min(width, maxWidth)
  const size = { width: small, height: Math.max(1, Math.round((height * small) / width)) }
  const jpeg = await encoded(picture, { ...size, type: 'image/jpeg', ground: '#fff' }).finally(() =>
    picture.close(),
  )
  return jpeg && { ...(await pictureIn(jpeg)), width, height }
}

/** The brightness of a picture on a grid of so many cells a side, row by row. */
export async function lumaGrid(file: Blob, cells: number): Promise<number[]> {
  const picture = await world.media.decode(file)
  if (!picture) throw new Error('frame not readable')
  const context = new OffscreenCanvas(cells, cells).getContext('2d', { willReadFrequently: true })!
  context.drawImage(picture, 0, 0, cells, cells)
  picture.close()
  const { data } = context.getImageData(0, 0, cells, cells)
  return Array.from({ length: cells * cells }, (_, at) =>
    Math.round(0.299 * data[at * 4]! + 0.587 * data[at * 4 + 1]! + 0.114 * data[at * 4 + 2]!),
  )
}
