import { getOrMake } from '@/common/basics'
import { asGraphicDocument } from '@/common/graphics'
import { toLocalMediaUrl } from '@/common/media'
import { fileNow } from '@/host/bridge'

const images = new Map<string, ReturnType<typeof load>>()

/** Its `done` comes when loading ends, whether or not it worked. */
function load(address: string) {
  const img = new Image()
  img.crossOrigin = 'anonymous'
  const done = new Promise<void>((resolve) => {
    img.onload = img.onerror = () => resolve()
  })
  img.src = toLocalMediaUrl(address)!
  return { img, done }
}

/** A picture once it is here. Asking for one begins to load it. */
export function readyImage(address: string | null | undefined): HTMLImageElement | null {
  if (!address) return null
  const { img } = getOrMake(images, fileNow(address), () => load(address))
  return img.complete && !isBroken(img) ? img : null
}

const isBroken = ({ complete, naturalWidth }: HTMLImageElement) => complete && naturalWidth === 0

export function hasImageFailed(address: string): boolean {
  const known = images.get(fileNow(address))
  return known !== undefined && isBroken(known.img)
}

/** The next look tries again: a disk may have come back. */
export function retryFailedImages() {
  for (const [address, { img }] of images) if (isBroken(img)) images.delete(address)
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
