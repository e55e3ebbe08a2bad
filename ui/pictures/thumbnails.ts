/*
 * Draws images and video frames onto a canvas and returns them as JPEG data addresses. Both
 * loaders end in the same 320 by 180 frame, whatever the size of the source, and a picture whose
 * pixels can't be read comes back as null instead of an exception.
 */
import { attempt } from '@/common/basics'
import { cover } from '@/common/geometry'
import { loadImage, withVideoFrame } from './load'

const WIDTH = 320
const HEIGHT = 180
const QUALITY = 0.7

/** A picture as a JPEG data address; null when its pixels can't be read. */
export function toJpeg(
  source: CanvasImageSource,
  width: number,
  height: number,
  quality = QUALITY,
  place = { x: 0, y: 0, width, height },
): string | null {
  // A film whose pictures pages can't decode plays all the same, without any.
  if (source instanceof HTMLVideoElement && !source.videoWidth) return null
  const canvas = document.createElement('canvas')
  canvas.width = width
  canvas.height = height
  const context = canvas.getContext('2d')
  if (!context) return null
  // JPEG has no transparency: see-through parts, and those the picture leaves uncovered, come out
  // black.
  context.fillStyle = '#000'
  context.fillRect(0, 0, width, height)
  // toDataURL throws once the canvas holds pixels of a foreign origin; that ends as null here.
  return attempt(() => {
    context.drawImage(source, place.x, place.y, place.width, place.height)
    return canvas.toDataURL('image/jpeg', quality)
  }, null)
}

const thumbnail = (source: CanvasImageSource, width: number, height: number) =>
  toJpeg(source, WIDTH, HEIGHT, QUALITY, cover(width, height, WIDTH, HEIGHT))

export async function createImageThumbnailFromUrl(address: string): Promise<string | null> {
  const image = await loadImage(address)
  return image && thumbnail(image, image.naturalWidth, image.naturalHeight)
}

export const createVideoThumbnailFromUrl = (address: string): Promise<string | null> =>
  withVideoFrame(address, (video) => thumbnail(video, video.videoWidth, video.videoHeight))
