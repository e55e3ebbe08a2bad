import { base64Of } from './base64'

/** A picture as text, the way models and services take it. */
export interface Picture {
  base64: string
  mimeType: string
  dataUrl: string
}

export const pictureOf = (base64: string, mimeType = 'image/jpeg'): Picture => ({
  base64,
  mimeType,
  dataUrl: `data:${mimeType};base64,${base64}`,
})

/** A picture out of a file, as models take it. */
export const pictureIn = async (file: Blob): Promise<Picture> =>
  pictureOf(await base64Of(file), file.type || undefined)
