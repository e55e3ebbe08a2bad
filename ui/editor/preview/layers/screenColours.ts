import { showOnScreen } from '../frames/televisionColours'

/** Whether a video has the colours of American television, said or guessed by its player. */
export function isTelevision(source: CanvasImageSource): boolean {
  if (!(source instanceof HTMLVideoElement)) return false
  try {
    const frame = new VideoFrame(source)
    const { primaries } = frame.colorSpace
    frame.close()
    return primaries === 'smpte170m'
  } catch {
    return false
  }
}

/** Turns television's colours on a canvas into those of the screen, which drawing a video leaves out. */
export function toScreenColours(context: CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D) {
  const { width, height } = context.canvas
  const pixels = context.getImageData(0, 0, width, height)
  showOnScreen(pixels.data)
  context.putImageData(pixels, 0, 0)
}
