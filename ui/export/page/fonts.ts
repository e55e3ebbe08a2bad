import type { TimelineTrack } from '@/common/project'
import { collectTimelineFonts, ensureFontsReady } from '@/ui/shell/fonts'

/** Waits for the faces of all texts; a face that doesn't come must not stop a film. */
export async function awaitTimelineFonts(tracks: readonly TimelineTrack[]): Promise<void> {
  const { families, weights, italics } = collectTimelineFonts(tracks)
  if (families.length === 0) return
  await ensureFontsReady(families, weights, italics).catch((error: Error) => {
    console.warn('[export] font preload failed:', error.message)
  })
}
