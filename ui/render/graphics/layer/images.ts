import { getOrMake } from '@/common/basics'
import { asGraphicDocument } from '@/common/graphics'
import { toLocalMediaUrl } from '@/common/media'
import { fileNow } from '@/host/bridge'

const images = new Map<string, ReturnType<typeof load>>()

/** Its `done` comes when loading ends, whether or not it worked. */
function load(address: string) {
  const img = new Image()
  img.crossOrigin = 'anonymous'
  const entry = { img, ready: false, failed: false, done: Promise.resolve() }
  entry.done = new Promise((resolve) => {
    img.onload = () => {
      entry.ready = true
      resolve()
    }
    img.onerror = () => {
      entry.failed = true
      resolve()
    }
  })
  img.src = toLocalMediaUrl(address)!
  return entry
}

/** A picture once it is here. Asking for one begins to load it. */
export function readyImage(address: string | null | undefined): HTMLImageElement | null {
  if (!address) return null
  const { ready, img } = getOrMake(images, fileNow(address), () => load(address))
  return ready ? img : null
}

export const hasImageFailed = (address: string): boolean => images.get(fileNow(address))?.failed ?? false

/** The next look tries again: a disk may have come back. */
export function retryFailedImages() {
  for (const [address, { failed }] of images) if (failed) images.delete(address)
}

/** Waits for all pictures of a document, as far as they come. */
export async function preloadGraphicImages(document: unknown): Promise<void> {
  const addresses = (asGraphicDocument(document)?.items ?? []).flatMap(({ comp }) =>
    comp.layers.flatMap(({ kind, source }) => (kind === 'solid' && source?.image ? source.image : [])),
  )
  await Promise.all(
    [...new Set(addresses)].map((address) => {
      readyImage(address)
      return images.get(fileNow(address))!.done
    }),
  )
}

/** Stands for a picture in keys, however long its address is. */
export function imageSourceKey(place: string): string {
  const address = fileNow(place)
  const step = Math.max(1, Math.floor(address.length / 4096))
  let hash = 0
  for (let i = 0; i < address.length; i += step) hash = (Math.imul(hash, 31) + address.charCodeAt(i)) | 0
  return `${address.length}:${hash}`
}
