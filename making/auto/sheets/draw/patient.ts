import { messageOf } from '@/common/basics'
import type { Picture } from '@/common/media'
import type { ReferenceImage } from '@/making/generation'

const FEWEST = 3
const GPU_MEMORY_ERROR =
  /out of memory|exceed allowed memory|allocation on device|vram grow failed|outofmemory/i

const isMemoryError = (error: unknown): boolean => GPU_MEMORY_ERROR.test(messageOf(error))

/** Tries again when the card is full, in the end with fewer pictures to go by. */
export async function drawPatiently(
  references: readonly ReferenceImage[],
  draw: (references: readonly ReferenceImage[]) => Promise<Picture | null>,
  onFull: () => void,
): Promise<Picture | null> {
  try {
    return await draw(references)
  } catch (error) {
    if (!isMemoryError(error)) throw error
    onFull()
  }
  try {
    return await draw(references)
  } catch (error) {
    if (!isMemoryError(error) || references.length <= FEWEST) throw error
  }
  const isStyle = ({ role }: ReferenceImage) => role === 'style'
  return draw([
    ...references.filter((reference) => !isStyle(reference)).slice(0, FEWEST),
    ...references.filter(isStyle),
  ])
}
