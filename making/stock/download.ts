const TYPES: Readonly<Record<string, string>> = {
  mp4: 'video/mp4',
  mov: 'video/quicktime',
  webm: 'video/webm',
  avi: 'video/x-msvideo',
  mp3: 'audio/mpeg',
  wav: 'audio/wav',
  ogg: 'audio/ogg',
  m4a: 'audio/mp4',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  png: 'image/png',
  gif: 'image/gif',
  webp: 'image/webp',
}
const EXTENSION = new RegExp(`\\.(${Object.keys(TYPES).join('|')})(?=\\?|$)`, 'i')

const typeOf = (address: string) => TYPES[(EXTENSION.exec(address)?.[1] ?? '').toLowerCase()]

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
  const type = typeOf(address) ?? (answer.contentType || 'application/octet-stream')
  return new Blob([answer.data as Uint8Array<ArrayBuffer>], { type })
}

/** Loads a file into memory. The caller releases its address. */
export async function downloadStockAsset(address: string, filename: string) {
  console.log('[StockMediaService] Downloading:', address)
  const blob = await fetched(address)
  return { blob, url: URL.createObjectURL(blob), filename, size: blob.size, type: blob.type }
}
