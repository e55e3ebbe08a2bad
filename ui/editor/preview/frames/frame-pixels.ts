import type { VideoSample } from 'mediabunny'

/**
 * The pixels of a frame that is shown as it is: putting them on a canvas takes half the time of drawing the frame.
 * None for one that has to be turned or stretched, or that can't be converted. Uses the last one's memory again.
 */
export async function pixelsOf(frame: VideoSample, last: ImageData | null): Promise<ImageData | null> {
  const { displayWidth: width, displayHeight: height, visibleRect, rotation, flip, format } = frame
  const isPlain = visibleRect.width === width && visibleRect.height === height && !rotation && !flip
  if (!isPlain || !format?.startsWith('I4')) return null
  const fits = last && last.width === width && last.height === height
  const pixels = fits ? last : new ImageData(width, height)
  return frame.copyTo(pixels.data, { format: 'RGBA' }).then(
    () => pixels,
    () => null,
  )
}
