/*
 * Talks to the desktop library for the rest of the saved items' code. Listing is lenient and gives
 * an empty array on failure, while saving and reading throw, so that a caller can show the reason.
 * A successful save also raises an event on the page.
 */
import type { LibraryItemDraft } from '@/host/bridge'
import type { SavedItem, SavedKind } from './types'

export const LIBRARY_CHANGED_EVENT = 'zq:library-changed'
export const tellLibraryChanged = () => void dispatchEvent(new Event(LIBRARY_CHANGED_EVENT))

const library = () => globalThis.desktopApi?.library

/** The newest first; empty where there is no library. */
export async function listSaved(kind: SavedKind | null = null): Promise<SavedItem[]> {
  // Without a library the whole chain yields undefined, and a rejected call becomes null; both end
  // as an empty list.
  const answer = await library()
    ?.list(kind ? { kind } : {})
    .catch(() => null)
  return (answer?.items ?? []) as unknown as SavedItem[]
}

export async function saveItem(draft: LibraryItemDraft & { kind: SavedKind }): Promise<SavedItem> {
  const api = library()
  if (!api) throw new Error('Speichern geht nur in der Desktop-App.')
  const answer = await api.save(draft)
  if (!answer.success) throw new Error(answer.error || 'Speichern fehlgeschlagen')
  // Comes after the check, so a refused save raises no event.
  tellLibraryChanged()
  return answer.item as unknown as SavedItem
}

export async function readSavedText(
  id: string,
  which: 'payload' | 'reference' | 'targets' | 'summary' = 'payload',
): Promise<string> {
  // A missing library gives undefined here and ends in the same error as an unreadable entry.
  const answer = await library()?.readPayload(id, { which })
  if (!answer?.success) throw new Error(answer?.error || 'Gespeicherter Eintrag nicht lesbar')
  return answer.text
}

/** The record of a saved analysis, or of the film that a saved plan follows. */
export async function loadSavedAnalysisText({ id, kind }: { id?: string; kind?: string }): Promise<string> {
  if (!id) throw new Error('Keine gespeicherte Analyse angegeben.')
  // A plan's own payload is the plan, so the analysis of its example is read from `reference`
  // instead.
  if (kind === 'editing_plan') return readSavedText(id, 'reference')
  if (kind === 'reference_analysis' || kind === 'target_analysis') return readSavedText(id)
  throw new Error(`Gespeicherte Art „${kind}“ hat keine Analyse.`)
}
