import type { VideoSample } from 'mediabunny'
import { fileNow } from '@/host/bridge'
import { FrameInterpolator } from '@/ui/render/interpolation'
import { hasTelevisionColours, pixelsOf } from './framePixels'
import type { ReadFrame } from './frameReader'
import { SAME_FRAME } from './mixedPictures'

let shared: FrameInterpolator | null = null

async function readPixels(frame: VideoSample): Promise<ImageData> {
  const pixels = hasTelevisionColours(frame) ? null : await pixelsOf(frame, null)
  if (pixels) return pixels
  const { displayWidth: width, displayHeight: height } = frame
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!
  frame.draw(context, 0, 0, width, height)
  return context.getImageData(0, 0, width, height)
}

/** The picture between two frames of a film, with everything half-way where it moves to. */
export async function pictureBetween({ frame, next, progress }: ReadFrame, address: string) {
  if (!next || progress <= SAME_FRAME || progress >= 1 - SAME_FRAME) return null
  shared ??= new FrameInterpolator()
  const [a, b] = await Promise.all([readPixels(frame), readPixels(next)])
  const key = `${fileNow(address)}@${frame.timestamp}`
  const { data, width, height } = await shared.interpolate(a, b, progress, 'opticalFlow', key)
  return new ImageData(data, width, height)
}
