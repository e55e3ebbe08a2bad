/** Whole groups of three bytes, so that the pieces join. */
const PIECE = 3 * 4096

/** Spreading bytes, or walking through them, takes a second for each picture. */
const textOf = (bytes: Uint8Array) => String.fromCharCode.apply(null, bytes as unknown as number[])

export function base64OfBytes(bytes: Uint8Array): string {
  const pieces: string[] = []
  for (let at = 0; at < bytes.length; at += PIECE) pieces.push(btoa(textOf(bytes.subarray(at, at + PIECE))))
  return pieces.join('')
}

/** A file as text, for services that take small files in the request. */
export const base64Of = async (file: Blob): Promise<string> =>
  base64OfBytes(new Uint8Array(await file.arrayBuffer()))

/** Also of a data address. */
export function bytesOf(base64: string) {
  const text = atob(base64.replace(/^data:[^,]*,/, ''))
  const bytes = new Uint8Array(text.length)
  for (let at = 0; at < text.length; at++) bytes[at] = text.charCodeAt(at)
  return bytes
}

export const dataAddressOf = async (file: Blob): Promise<string> =>
  `data:${file.type || 'application/octet-stream'};base64,${await base64Of(file)}`
