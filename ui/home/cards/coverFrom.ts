import { fitWithin } from '@/common/geometry'
import { loadImage } from '@/ui/pictures'

const LONGER_SIDE = 640
const QUALITY = 0.85

/** A chosen picture as large as cards show it: all covers are read whenever the projects are listed. */
export async function coverFrom(file: File): Promise<string> {
  const address = URL.createObjectURL(file)
  try {
    const image = await loadImage(address)
    if (!image?.naturalWidth) throw new Error(`${file.name} is no picture`)
    const { naturalWidth, naturalHeight } = image
    const longer = Math.min(LONGER_SIDE, Math.max(naturalWidth, naturalHeight))
    const canvas = Object.assign(
      document.createElement('canvas'),
      fitWithin(naturalWidth, naturalHeight, longer),
    )
    canvas.getContext('2d')!.drawImage(image, 0, 0, canvas.width, canvas.height)
    return canvas.toDataURL('image/jpeg', QUALITY)
  } finally {
    URL.revokeObjectURL(address)
  }
}
