import { isSameSize, type Size } from '@/common/geometry'
import { ServiceError } from '@/making/world/services'

const MOST_PIXELS = 3072 * 3072
const LEAST_PIXELS = 64 * 64
const LEAST_SIDE = 64
/** The service takes 10 MiB in all; a mask comes along. */
const MOST_BYTES = 9_000_000

export function fittedSize({ width, height }: Size): Size {
  const pixels = width * height
  const sized = (wished: number, round: (side: number) => number) => {
    const side = (length: number) => Math.max(LEAST_SIDE, round(length * Math.sqrt(wished / pixels)))
    return { width: side(width), height: side(height) }
  }
  if (pixels < LEAST_PIXELS) return sized(LEAST_PIXELS, Math.ceil)
  if (pixels <= MOST_PIXELS) return { width, height }
  const size = sized(MOST_PIXELS, Math.floor)
  while (size.width * size.height > MOST_PIXELS) size[size.width >= size.height ? 'width' : 'height']--
  return size
}

const fail = (message: string, body: unknown = null) => new ServiceError('Der Dienst', message, 0, body)

const decode = (file: Blob): Promise<ImageBitmap> =>
  createImageBitmap(file).catch(() => {
    throw fail('Failed to decode image for Stability preprocessing', 'image cannot be decoded')
  })

export async function drawPicture(
  { width, height }: Size,
  name: string,
  failure: string,
  draw: (context: OffscreenCanvasRenderingContext2D) => void,
  smaller?: string,
): Promise<File> {
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d')
  if (!context) throw fail(failure)
  draw(context)
  const encode = (type: string) => canvas.convertToBlob({ type, quality: 0.95 }).catch(() => null)
  const exact = await encode('image/png')
  const blob = smaller && exact && exact.size > MOST_BYTES ? await encode(smaller) : exact
  if (!blob) throw fail(failure)
  return new File([blob], name, { type: blob.type })
}

const redrawn = (picture: ImageBitmap, size: Size, { name, type }: File) =>
  drawPicture(
    size,
    name || 'image.png',
    'Canvas export failed during Stability preprocessing',
    (context) => context.drawImage(picture, 0, 0, size.width, size.height),
    // Some services read no WebP; only what has transparent places needs it.
    type === 'image/jpeg' ? type : 'image/webp',
  )

const TAKEN = /^(image\/(png|jpeg|webp))?$/
/** The note by which a camera says that it was held on its side, in either order of bytes. */
const TURNED = [2, 3, 4, 5, 6, 7, 8].flatMap((turn) => [
  String.fromCharCode(0x12, 1, 3, 0, 1, 0, 0, 0, turn, 0),
  String.fromCharCode(1, 0x12, 0, 3, 0, 0, 0, 1, 0, turn),
])
const NOTES_WITHIN = 65_536

/** Whether the service sees a file as people do: it reads few kinds, and no notes of cameras. */
export async function isSeenAsItIs(image: Blob): Promise<boolean> {
  const notes = new TextDecoder('latin1').decode(await image.slice(0, NOTES_WITHIN).arrayBuffer())
  return TAKEN.test(image.type) && !TURNED.some((turned) => notes.includes(turned))
}

/** The picture in a size that the service takes, and its mask in the same; `largest` is the most of its own size. */
export async function fitPicture(image: File, mask?: File | null, largest = 1) {
  const picture = await decode(image)
  const size = fittedSize({
    width: Math.round(picture.width * largest),
    height: Math.round(picture.height * largest),
  })
  const scale = size.width / picture.width
  const isFitting = isSameSize(size, picture) && image.size <= MOST_BYTES && (await isSeenAsItIs(image))
  const fitted = isFitting ? image : await redrawn(picture, size, image)
  picture.close()
  if (!mask) return { image: fitted, mask: null, size, scale }
  const drawnMask = await decode(mask)
  const fittedMask = isFitting && isSameSize(size, drawnMask) ? mask : await redrawn(drawnMask, size, mask)
  drawnMask.close()
  return { image: fitted, mask: fittedMask, size, scale }
}
