import { asPixels } from '@/making/world/media'

const USUAL_WIDTH = 1280

/** A picture of any format that the browser knows, ready to be drawn; null for all others. */
export const decodePicture = (
  file: Blob,
  { minWidth = USUAL_WIDTH }: { minWidth?: number } = {},
): Promise<ImageBitmap | null> =>
  asPixels(file, minWidth)
    .then((picture) => createImageBitmap(picture))
    .catch(() => null)
