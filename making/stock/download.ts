import { loadMedia } from '@/making/world/services'

/** Loads a file into memory. The caller releases its address. */
export async function downloadStockAsset(address: string, filename: string) {
  console.log('[StockMediaService] Downloading:', address)
  const loaded = await loadMedia(address)
  if (!loaded.ok) throw new Error(`Download failed: ${loaded.status}`)
  const { blob } = loaded
  return { blob, url: URL.createObjectURL(blob), filename, size: blob.size, type: blob.type }
}
