import { mean } from '@/common/basics'
import { bytesOf } from '@/common/media'
import { type ImageClients, loadCloud } from '@/making/generation'
import { lumaGrid } from '@/making/research'
import type { PictureServices } from '../deps'
import { orderPatiently } from './clients'

/** Pictures are compared by so many cells a side. */
const CELLS = 32

/** Draws with whichever engine a run has, and measures what came back. */
export function pictureServices(): PictureServices {
  let clients: Promise<ImageClients> | undefined
  return {
    async drawPicture({ signal, styleLora, onEvent, ...order }) {
      const { createDefaultImageClients, generateStill, imageToReference } = await loadCloud()
      clients ??= createDefaultImageClients()
      const still = { ...order, clients: await clients, local: { signal, styleLora } }
      const made = await orderPatiently((onJob) => generateStill({ ...still, onJob }), { signal, onEvent })
      signal.throwIfAborted()
      const picture = await imageToReference(made).finally(() => {
        if (made.url?.startsWith('blob:')) URL.revokeObjectURL(made.url)
      })
      if (!picture) return null
      const { base64, mimeType, dataUrl } = picture
      return { base64, mimeType, dataUrl }
    },
    async measureStill({ base64, mimeType }) {
      const thumb = await lumaGrid(new Blob([bytesOf(base64)], { type: mimeType }), CELLS)
      return { mean: mean(thumb), thumb }
    },
  }
}
