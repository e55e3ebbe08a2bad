import { inWords } from '@/common/reasons'
import { type SavedItem, type SaveRef, saveFromRun } from '@/making/chat/saved'
import { globalToast } from '@/ui/shell/toast'

/** Saves what a card offers; what the gateway has of it is fetched from there. */
export async function saveNow(ref: SaveRef): Promise<SavedItem> {
  const { fetchRunPart, fetchRunVideo } = await import('@/making/pro')
  try {
    return await saveFromRun(ref, { fetchPart: fetchRunPart, fetchVideo: fetchRunVideo })
  } catch (error) {
    // The button itself is small.
    globalToast.error(`Speichern fehlgeschlagen: ${inWords(error)}`)
    throw error
  }
}

export const failedToSave = (reason: string) => `Speichern fehlgeschlagen: ${reason} — erneut versuchen`
