/**
 * Loads a picture from its address and returns its pixels, shrunk in proportion so that the longer
 * side keeps to the limit.
 */
const SIDE_LIMIT = 256

/** A picture's pixels, small enough to be counted at once. */
export async function loadImageData(address: string, sideLimit = SIDE_LIMIT): Promise<ImageData> {
  const image = new Image()
  image.src = address
  await image.decode().catch(() => {
    throw new Error('Bild konnte nicht geladen werden')
  })
  // A picture of 1024 by 512 gets 0.25 and becomes 256 by 128; smaller ones are never enlarged.
  const factor = Math.min(1, sideLimit / Math.max(image.naturalWidth, image.naturalHeight, 1))
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, Math.round(image.naturalWidth * factor))
  canvas.height = Math.max(1, Math.round(image.naturalHeight * factor))
  const context = canvas.getContext('2d', { willReadFrequently: true })
  if (!context) throw new Error('Kein 2D-Kontext')
  context.drawImage(image, 0, 0, canvas.width, canvas.height)
  return context.getImageData(0, 0, canvas.width, canvas.height)
}
