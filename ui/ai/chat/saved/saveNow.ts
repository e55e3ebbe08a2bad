import { type SavedItem, type SaveRef, saveFromRun } from '@/making/chat/saved'

/** Saves what a card offers; what the gateway has of it is fetched from there. */
export async function saveNow(ref: SaveRef): Promise<SavedItem> {
  const { fetchRunPart, fetchRunVideo } = await import('@/making/pro')
  return saveFromRun(ref, { fetchPart: fetchRunPart, fetchVideo: fetchRunVideo })
}

export const failedToSave = (reason: string) => `Speichern fehlgeschlagen: ${reason} — erneut versuchen`
