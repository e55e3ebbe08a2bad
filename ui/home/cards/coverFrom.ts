import { fitWithin } from '@/common/geometry'
import { decodePicture } from '@/ui/pictures'

const LONGER_SIDE = 640
const QUALITY = 0.85

/** A chosen picture as large as cards show it: all covers are read whenever the projects are listed. */
export async function coverFrom(file: File): Promise<string> {
  const picture = await decodePicture(file)
  if (!picture) throw new Error(`${file.name} is no picture`)
  const { width, height } = picture
  const size = fitWithin(width, height, Math.min(LONGER_SIDE, Math.max(width, height)))
  const canvas = Object.assign(document.createElement('canvas'), size)
  canvas.getContext('2d')!.drawImage(picture, 0, 0, canvas.width, canvas.height)
  picture.close()
  return canvas.toDataURL('image/jpeg', QUALITY)
}
