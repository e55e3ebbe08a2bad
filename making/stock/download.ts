import { contentTypeOf, mediaKindOf } from '@/common/media'

async function fetched(address: string): Promise<Blob> {
  const api = globalThis.desktopApi?.download
  if (!api) {
    const response = await fetch(address)
    if (!response.ok) throw new Error(`Download failed: ${response.status}`)
    return response.blob()
  }
  console.log('[StockMediaService] Downloading through the host')
  const answer = await api.url(address)
  if (!answer.success) throw new Error(`Download failed: ${answer.error}`)
  const [place] = address.split('?') as [string]
  const type = mediaKindOf(place) ? contentTypeOf(place) : answer.contentType || 'application/octet-stream'
  return new Blob([answer.data as Uint8Array<ArrayBuffer>], { type })
}

/** Loads a file into memory. The caller releases its address. */
export async function downloadStockAsset(address: string, filename: string) {
  console.log('[StockMediaService] Downloading:', address)
  const blob = await fetched(address)
  return { blob, url: URL.createObjectURL(blob), filename, size: blob.size, type: blob.type }
}
