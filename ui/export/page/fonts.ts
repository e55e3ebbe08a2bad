import type { ExportTimelinePayload } from '@/common/project'
import { collectTimelineFonts, ensureFontsReady } from '@/ui/shell/fonts'

/** Waits for the faces of all texts, nested ones too; a face that doesn't come must not stop a film. */
export async function awaitTimelineFonts({ tracks, editorState }: ExportTimelinePayload): Promise<void> {
  const nested = (editorState.compositions ?? []).flatMap((composition) => composition.tracks)
  const { families, weights, italics, letters } = collectTimelineFonts([...tracks, ...nested])
  if (families.length === 0) return
  await ensureFontsReady(families, weights, italics, letters).catch((error: Error) => {
    console.warn('[export] font preload failed:', error.message)
  })
}
