import { fullBlue } from './fullBlue'
import type { SmallPicture } from './scrubMessages'
import { type QuarterTurns, shrinkInto, smallSize } from './smallPicture'
import { showOnScreen } from './televisionColours'

/** Width that pictures are kept in; an element brings the whole one as soon as the playhead rests. */
const KEPT_WIDTH = 640

/** For pictures that aren't stored as most are: from a graphics card, or with more than eight bits. */
function drawn(frame: VideoFrame, width: number, height: number, turn: QuarterTurns): SmallPicture {
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!
  context.translate(width / 2, height / 2)
  context.rotate((turn * Math.PI) / 180)
  const [across, down] = turn % 180 ? [height, width] : [width, height]
  context.drawImage(frame, -across / 2, -down / 2, across, down)
  return { width, height, pixels: context.getImageData(0, 0, width, height).data }
}

/** Makes small upright pictures of frames, in the colours that a player shows. `memory` gives room for their pixels. */
export function pictureShrinker(memory: (bytes: number) => Uint8ClampedArray<ArrayBuffer>) {
  let buffer = new Uint8Array(0)
  let planes = new Uint8Array(0)
  return async (frame: VideoFrame, turn: QuarterTurns): Promise<SmallPicture> => {
    const shown = frame.visibleRect!
    const step = Math.max(1, Math.round(shown.width / KEPT_WIDTH))
    const { width, height } = smallSize(shown, step, turn)
    if (!/^I420A?$/.test(frame.format ?? '')) return drawn(frame, width, height, turn)
    const size = frame.allocationSize()
    if (buffer.length !== size) buffer = new Uint8Array(size)
    const layout = await frame.copyTo(buffer)
    const length = (width * height * 3) / 2
    if (planes.length !== length) planes = new Uint8Array(length)
    shrinkInto(
      planes,
      { buffer, layout: layout.slice(0, 3), width: shown.width, height: shown.height },
      step,
      turn,
    )
    const { matrix, fullRange, primaries } = frame.colorSpace
    if (matrix === 'bt709' && !fullRange)
      for (let i = width * height; i < width * height * 1.25; i++) planes[i] = fullBlue[planes[i]!]!
    const small = new VideoFrame(planes, {
      format: 'I420',
      codedWidth: width,
      codedHeight: height,
      timestamp: 0,
      colorSpace: frame.colorSpace.toJSON(),
    })
    const pixels = memory(width * height * 4)
    await small.copyTo(pixels, { format: 'RGBA' }).finally(() => small.close())
    if (primaries === 'smpte170m') showOnScreen(pixels)
    return { width, height, pixels }
  }
}
