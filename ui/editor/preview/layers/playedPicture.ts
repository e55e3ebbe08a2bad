import type { VideoSample } from 'mediabunny'
import { putPixels } from '@/ui/render/effects'
import { pixelsOf } from '../frames/framePixels'

/** The mean of two colours, all channels at once. */
const between = (a: number, b: number) => (a & b) + (((a ^ b) >>> 1) & 0x7f7f7f7f)

/** Each pixel is the mean of two that it stands for: far quicker than scaling, and smooth enough in motion. */
function shrink({ data, width, height }: ImageData, to: ImageData) {
  const from = new Uint32Array(data.buffer)
  const small = new Uint32Array(to.data.buffer)
  // Each look into an `ImageData` is a slow call into the browser.
  const { width: smallWidth, height: smallHeight } = to
  const places = (part: number) =>
    Uint32Array.from({ length: smallWidth }, (_, x) => Math.floor(((x + part) * width) / smallWidth))
  const [left, right] = [places(0.25), places(0.75)]
  for (let y = 0, i = 0; y < smallHeight; y++) {
    const upper = Math.floor(((y + 0.25) * height) / smallHeight) * width
    const lower = Math.floor(((y + 0.75) * height) / smallHeight) * width
    for (let x = 0; x < smallWidth; x++, i++)
      small[i] = between(from[upper + left[x]!]!, from[lower + right[x]!]!)
  }
}

/**
 * Takes pictures of a playing video from its decoder. Without a graphics card that is ten times quicker than drawing
 * the element on a canvas.
 */
export function playedPictures() {
  const context = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true })!
  let whole: ImageData | null = null
  let isBusy = false
  /** Null for videos that it can't take; undefined while it is still at the last one. */
  return async (video: HTMLVideoElement, width: number, height: number) => {
    if (isBusy) return undefined
    isBusy = true
    let frame: VideoFrame | undefined
    try {
      frame = new VideoFrame(video)
      // A frame of the browser has all that is read of one of the decoder's.
      const pixels = await pixelsOf(frame as unknown as VideoSample, whole)
      if (!pixels) return null
      whole = pixels
      const small = new ImageData(width, height)
      shrink(pixels, small)
      return putPixels(context, small)
    } catch {
      return null
    } finally {
      frame?.close()
      isBusy = false
    }
  }
}
