/*
 * Decodes base64 pictures into bitmaps and paints new ones as PNG off screen; callers ask
 * `canDraw` first, as the other two use browser globals without checking for them.
 */
import { bytesOf, type Picture, pictureIn } from '@/common/media'

/** Outside of a page nothing is drawn. */
export const canDraw = (): boolean =>
  typeof OffscreenCanvas !== 'undefined' && typeof createImageBitmap !== 'undefined'

/** Null for what is no picture. */
export const decode = (picture: Pick<Picture, 'base64' | 'mimeType'>): Promise<ImageBitmap | null> =>
  createImageBitmap(new Blob([bytesOf(picture.base64)], { type: picture.mimeType })).catch(() => null)

/**
 * The canvas is encoded as soon as `paint` returns, so bitmaps must be decoded beforehand.
 */
export async function draw(
  width: number,
  height: number,
  paint: (context: OffscreenCanvasRenderingContext2D) => void,
): Promise<Picture> {
  const canvas = new OffscreenCanvas(width, height)
  paint(canvas.getContext('2d')!)
  return pictureIn(await canvas.convertToBlob({ type: 'image/png' }))
}
