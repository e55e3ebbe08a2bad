/*
 * Answers a buffer with the layers of its PSD, each as a PNG with its place, opacity and blend
 * mode. What readPsdLayers yields is a picture or a group; drawn renders either on a canvas and
 * uses add for the parts of a group, which calls drawn again, so groups can be nested. After that,
 * colours and mode are adapted to the timeline. A failure on the way is posted as an error
 * message.
 */
import { type BlendMode, compositeImage } from '@/common/graphics'
import { coverPicture } from './alpha'
import type { PsdAnswer, PsdLayer } from './importPsdFile'
import { type PsdGroup, type PsdPicture, readPsdLayers } from './layers'
import { OPPOSITES, turnColours } from './opposite'

const port = globalThis as unknown as {
  onmessage: ((event: MessageEvent<ArrayBuffer>) => void) | null
  postMessage(message: PsdAnswer): void
}

/** Lays one part of a group over those below it. */
function add(context: OffscreenCanvasRenderingContext2D, part: PsdPicture | PsdGroup, x: number, y: number) {
  const picture = drawn(part)
  const opacity = part.opacity / 100
  context.globalAlpha = opacity
  // An unknown mode leaves this value standing, which is how the check below notices that the
  // canvas lacks it. Without the reset, the mode of the part before would remain and be taken for
  // this one.
  context.globalCompositeOperation = 'source-over'
  // The canvas has the adding of colours under the name lighter.
  const known = part.blendMode === 'linear-dodge' ? 'lighter' : part.blendMode
  context.globalCompositeOperation = known as GlobalCompositeOperation
  if (part.blendMode === 'normal' || context.globalCompositeOperation !== 'source-over')
    return context.drawImage(picture, x, y)
  // A canvas leaves its mode as it is for one that it doesn't know.
  const { width, height } = part
  // linear-burn becomes linearBurn, the spelling of compositeImage.
  const mode = part.blendMode.replace(/-(\w)/g, (_, letter) => letter.toUpperCase())
  const below = context.getImageData(x, y, width, height)
  const above = picture.getContext('2d')!.getImageData(0, 0, width, height)
  compositeImage(below.data, above.data, mode as BlendMode, opacity)
  // putImageData ignores globalAlpha and the composite mode and replaces the pixels. The opacity
  // therefore went into compositeImage already.
  context.putImageData(below, x, y)
}

/** A layer as it is, or a group as its layers look together. */
function drawn(layer: PsdPicture | PsdGroup): OffscreenCanvas {
  const { x, y, width, height } = layer
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d')!
  if ('data' in layer) {
    context.putImageData(new ImageData(layer.data, width, height), 0, 0)
    if (!layer.within) return canvas
    // Keeps the layer just where the picture that it lies within has alpha. Both places count from
    // the file's corner, so a layer at x 2 within one at x 4 has that drawn at 2.
    context.globalCompositeOperation = 'destination-in'
    context.drawImage(drawn(layer.within), layer.within.x - x, layer.within.y - y)
    return canvas
  }
  // Later parts cover earlier ones. The group's masks wait until all parts are drawn, since they
  // cut the joint picture.
  for (const part of layer.parts()) if (part.visible) add(context, part, part.x - x, part.y - y)
  if (layer.masks.length > 0) {
    const pixels = context.getImageData(0, 0, width, height)
    for (const cover of layer.masks) coverPicture({ x, y, width, height, data: pixels.data }, cover)
    context.putImageData(pixels, 0, 0)
  }
  return canvas
}

/** The mode in which a layer lies on the timeline, with the colours that it needs there. */
function modeOnTimeline(canvas: OffscreenCanvas, mode: string): string {
  const opposite = OPPOSITES[mode]
  if (!opposite) return mode
  const context = canvas.getContext('2d')!
  const pixels = context.getImageData(0, 0, canvas.width, canvas.height)
  turnColours(pixels.data)
  context.putImageData(pixels, 0, 0)
  return opposite
}

port.onmessage = async ({ data: buffer }) => {
  try {
    const { width, height, pictures, lost } = readPsdLayers(buffer)
    const layers: PsdLayer[] = []
    for (const layer of pictures) {
      const { name, opacity, visible, x, y, width, height } = layer
      const canvas = drawn(layer)
      // Has to come before the PNG is made, because it may turn the colours on this very canvas.
      const blendMode = modeOnTimeline(canvas, layer.blendMode)
      const picture = await canvas.convertToBlob({ type: 'image/png' })
      // Reverses the order: pictures run from the bottom up, and here the topmost layer comes
      // first.
      layers.unshift({ name, opacity, blendMode, visible, x, y, width, height, picture })
    }
    port.postMessage({ width, height, layers, lost })
  } catch (error) {
    port.postMessage({ error: error instanceof Error ? error.message : String(error) })
  }
}
