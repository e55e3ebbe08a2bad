import { loadImage } from './load'

/** Browsers draw them for a page only, and give those without a size of their own a small one. */
async function drawVector(file: Blob, minWidth: number): Promise<ImageBitmap | null> {
  const address = URL.createObjectURL(file)
  try {
    const image = await loadImage(address)
    if (!image) return null
    const { naturalWidth: width = 0, naturalHeight: height = 0 } = image
    const [w, h] = width && height ? [width, height] : [minWidth, Math.round((minWidth * 9) / 16)]
    const scale = Math.max(1, minWidth / w)
    const canvas = new OffscreenCanvas(Math.round(w * scale), Math.round(h * scale))
    canvas.getContext('2d')!.drawImage(image, 0, 0, canvas.width, canvas.height)
    return canvas.transferToImageBitmap()
  } finally {
    URL.revokeObjectURL(address)
  }
}

const USUAL_WIDTH = 1280

/** A picture of any format that the browser knows, ready to be drawn; null for all others. */
export async function decodePicture(
  file: Blob,
  { minWidth = USUAL_WIDTH }: { minWidth?: number } = {},
): Promise<ImageBitmap | null> {
  if (/svg/i.test(file.type)) return drawVector(file, minWidth)
  return createImageBitmap(file).catch(() => null)
}
