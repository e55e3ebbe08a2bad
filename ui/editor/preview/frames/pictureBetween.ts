import type { VideoSample } from 'mediabunny'
import { FrameInterpolator, type Pixels } from '@/ui/render/interpolation'
import type { ReadFrame } from './frameReader'

/** Closer to a frame than this, the frame itself is shown. */
const SAME_FRAME = 0.01

let shared: FrameInterpolator | null = null

function readPixels(frame: VideoSample): ImageData {
  const { displayWidth: width, displayHeight: height } = frame
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!
  frame.draw(context, 0, 0, width, height)
  return context.getImageData(0, 0, width, height)
}

/** The picture between two frames of a film, with everything half-way where it moves to. */
export async function pictureBetween(
  { frame, next, progress }: ReadFrame,
  address: string,
): Promise<ImageData | null> {
  if (!next || progress <= SAME_FRAME || progress >= 1 - SAME_FRAME) return null
  shared ??= new FrameInterpolator()
  const [a, b] = [frame, next].map((picture) => readPixels(picture) as Pixels)
  const key = `${address}@${frame.timestamp}`
  const { data, width, height } = await shared.interpolate(a!, b!, progress, 'opticalFlow', key)
  return new ImageData(data, width, height)
}
