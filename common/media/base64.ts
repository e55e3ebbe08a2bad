const PIECE = 0x8000

/** A file as text, for services that take small files in the request. */
export async function base64Of(file: Blob): Promise<string> {
  const bytes = new Uint8Array(await file.arrayBuffer())
  const pieces: string[] = []
  for (let at = 0; at < bytes.length; at += PIECE)
    pieces.push(String.fromCharCode(...bytes.subarray(at, at + PIECE)))
  return btoa(pieces.join(''))
}

/** Also of a data address. */
export const bytesOf = (base64: string) =>
  Uint8Array.from(atob(base64.replace(/^data:[^,]*,/, '')), (character) => character.charCodeAt(0))

export const dataAddressOf = async (file: Blob): Promise<string> =>
  `data:${file.type || 'application/octet-stream'};base64,${await base64Of(file)}`
