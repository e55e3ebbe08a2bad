import { attempt } from '@/common/basics'
import { hasNoCard } from '@/ui/render/effects'
import { fillBlue } from '../frames/fullBlue'
import { showOnScreen } from '../frames/televisionColours'

type Context = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D

function coloursOf(source: CanvasImageSource): VideoColorSpace | null {
  if (!(source instanceof HTMLVideoElement)) return null
  return attempt(() => {
    const frame = new VideoFrame(source)
    const { colorSpace } = frame
    frame.close()
    return colorSpace
  }, null)
}

/** Whether a video has the colours of American television, said or guessed by its player. */
export const isTelevision = (source: CanvasImageSource) => coloursOf(source)?.primaries === 'smpte170m'

function changePixels(context: Context, change: (pixels: Uint8ClampedArray) => void) {
  const { width, height } = context.canvas
  const pixels = context.getImageData(0, 0, width, height)
  change(pixels.data)
  context.putImageData(pixels, 0, 0)
}

/** Turns television's colours on a canvas into those of the screen, which drawing a video leaves out. */
export const toScreenColours = (context: Context) => changePixels(context, showOnScreen)

/** Gives a canvas what drawing a video there leaves out of the colours that its player shows; null where all is there. */
export function missingColoursOf(source: CanvasImageSource): ((context: Context) => void) | null {
  const colours = coloursOf(source)
  if (colours?.primaries === 'smpte170m') return toScreenColours
  const lacksBlue = colours?.matrix === 'bt709' && !colours.fullRange && hasNoCard()
  return lacksBlue ? (context) => changePixels(context, fillBlue) : null
}
