import { channelTable, mapChannels } from '../../pixels'
import type { Pixels } from '../../types'

export function applyBrightnessContrast(
  image: Pixels,
  { brightness, contrast }: { brightness: number; contrast: number },
): Pixels {
  if (!brightness && !contrast) return image
  const factor = (259 * (contrast + 255)) / (255 * (259 - contrast))
  return mapChannels(
    image,
    channelTable((code) => factor * (code + brightness * 2.55 - 128) + 128),
  )
}
