import { contentTypeOf, mediaKindOf } from '@/common/media'
import { loadMedia } from '@/making/world/services'

/** Loads a file into memory. The caller releases its address. */
export async function downloadStockAsset(address: string, filename: string) {
  console.log('[StockMediaService] Downloading:', address)
  const loaded = await loadMedia(address)
  if (!loaded.ok) throw new Error(`Download failed: ${loaded.status}`)
  const [place] = address.split('?') as [string]
  // Many servers call a film just a file.
  const type = mediaKindOf(place) ? contentTypeOf(place) : loaded.blob.type || 'application/octet-stream'
  const blob = new Blob([loaded.blob], { type })
  return { blob, url: URL.createObjectURL(blob), filename, size: blob.size, type }
}
