import { lutColourAt, openedLut } from '@/common/colour'
import { mapColours } from '../../pixels'
import type { CpuFrame, Pixels } from '../../types'

/** A table that was imported from a file, at its strength from 0 to 1. */
export function applyImportedLut(
  image: Pixels,
  { table: id, intensity }: { table: string; intensity: number },
  { lutTables }: CpuFrame,
): Pixels {
  const kept = lutTables?.[id]
  const table = kept && openedLut(kept)
  if (!table || !(intensity > 0)) return image
  return mapColours(image, (r, g, b) => {
    const [red, green, blue] = lutColourAt(table, [r / 255, g / 255, b / 255])
    return [
      r + (red * 255 - r) * intensity,
      g + (green * 255 - g) * intensity,
      b + (blue * 255 - b) * intensity,
    ]
  })
}
