import { drawingUrl } from '@/common/media'
import { withFileOnDisk } from '@/making/world/media'
import { loadImage } from './load'

const USUAL_WIDTH = 1280

/** The host draws them: one can keep a page busy for as long as it likes. */
const drawVector = (drawing: Blob, side: number): Promise<ImageBitmap | null> =>
  withFileOnDisk(new File([drawing], 'drawing.svg'), async ({ path }) => {
    const image = await loadImage(drawingUrl(path, side))
    return image && createImageBitmap(image)
  })

/** A picture of any format that the browser knows, ready to be drawn; null for all others. */
export function decodePicture(
  file: Blob,
  { minWidth = USUAL_WIDTH }: { minWidth?: number } = {},
): Promise<ImageBitmap | null> {
  const picture = /svg/i.test(file.type) ? drawVector(file, minWidth) : createImageBitmap(file)
  return picture.catch(() => null)
}
