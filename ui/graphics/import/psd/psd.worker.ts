import type { PsdAnswer, PsdLayer } from './importPsdFile'
import { readPsdLayers } from './layers'

const port = globalThis as unknown as {
  onmessage: ((event: MessageEvent<ArrayBuffer>) => void) | null
  postMessage(message: PsdAnswer): void
}

port.onmessage = async ({ data: buffer }) => {
  try {
    const { width, height, pictures } = readPsdLayers(buffer)
    const layers: PsdLayer[] = []
    for (const { data, ...picture } of pictures) {
      const canvas = new OffscreenCanvas(picture.width, picture.height)
      canvas.getContext('2d')!.putImageData(new ImageData(data, picture.width, picture.height), 0, 0)
      layers.unshift({ ...picture, picture: await canvas.convertToBlob({ type: 'image/png' }) })
    }
    port.postMessage({ width, height, layers })
  } catch (error) {
    port.postMessage({ error: error instanceof Error ? error.message : String(error) })
  }
}
