import { coverPicture } from './alpha'
import type { PsdAnswer, PsdLayer } from './importPsdFile'
import { type PsdGroup, type PsdPicture, readPsdLayers } from './layers'

const port = globalThis as unknown as {
  onmessage: ((event: MessageEvent<ArrayBuffer>) => void) | null
  postMessage(message: PsdAnswer): void
}

/** A layer as it is, or a group as its layers look together. */
function drawn(layer: PsdPicture | PsdGroup): OffscreenCanvas {
  const { x, y, width, height } = layer
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d')!
  if ('data' in layer) context.putImageData(new ImageData(layer.data, width, height), 0, 0)
  else {
    for (const part of layer.parts) {
      if (!part.visible) continue
      context.globalAlpha = part.opacity / 100
      context.globalCompositeOperation = 'source-over'
      // Modes that a canvas doesn't know leave that as it is.
      context.globalCompositeOperation = part.blendMode as GlobalCompositeOperation
      context.drawImage(drawn(part), part.x - x, part.y - y)
    }
    if (layer.masks.length > 0) {
      const pixels = context.getImageData(0, 0, width, height)
      for (const cover of layer.masks) coverPicture({ x, y, width, height, data: pixels.data }, cover)
      context.putImageData(pixels, 0, 0)
    }
  }
  return canvas
}

port.onmessage = async ({ data: buffer }) => {
  try {
    const { width, height, pictures } = readPsdLayers(buffer)
    const layers: PsdLayer[] = []
    for (const layer of pictures) {
      const { name, opacity, blendMode, visible, x, y, width, height } = layer
      const picture = await drawn(layer).convertToBlob({ type: 'image/png' })
      layers.unshift({ name, opacity, blendMode, visible, x, y, width, height, picture })
    }
    port.postMessage({ width, height, layers })
  } catch (error) {
    port.postMessage({ error: error instanceof Error ? error.message : String(error) })
  }
}
