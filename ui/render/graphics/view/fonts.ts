import { inTime, succeeds } from '@/common/async'
import type { GraphicFontSet } from '@/common/graphics'
import { ensureFontsReady } from '@/ui/shell/fonts'

/** A film waits no longer for fonts of a service that doesn't answer. */
const LONGEST_WAIT = 8000

/** Waits for faces, as far as they come in time. */
export async function loadFontSet(
  { families, weights, italics, letters }: GraphicFontSet,
  limit = LONGEST_WAIT,
): Promise<void> {
  if (families.length === 0) return
  const faces = ensureFontsReady(families, weights.length > 0 ? weights : [400], italics, letters)
  await inTime(succeeds(faces), limit, () => false)
}
