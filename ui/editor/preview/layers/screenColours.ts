import type { VideoSample } from 'mediabunny'
import { attempt } from '@/common/basics'
import { hasNoCard } from '@/ui/render/effects'
import { fillBlue } from '../frames/fullBlue'
import { showOnScreen } from '../frames/televisionColours'

type Context = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D

type Source = CanvasImageSource | VideoSample

function coloursOf(source: Source): VideoSample['colorSpace'] | VideoColorSpace | null {
  if ('colorSpace' in source) return source.colorSpace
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

/** Gives a canvas what drawing a video there leaves out of the colours that its player shows; null where all is there. */
export function missingColoursOf(source: Source): ((context: Context) => void) | null {
  const colours = coloursOf(source)
  if (colours?.primaries === 'smpte170m') return (context) => changePixels(context, showOnScreen)
  const lacksBlue = colours?.matrix === 'bt709' && !colours.fullRange && hasNoCard()
  return lacksBlue ? (context) => changePixels(context, fillBlue) : null
}
