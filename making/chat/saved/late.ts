import { listSaved } from './library'
import type { SaveRef } from './types'

/** What was saved from a card already. */
export async function findSavedFor({ kind, requestId, part }: Pick<SaveRef, 'kind' | 'requestId' | 'part'>) {
  if (!requestId) return null
  const items = await listSaved(kind)
  return items.find(({ source }) => source.requestId === requestId && source.part === part) ?? null
}

/** A plan that was saved before its film was made gets it now; answers how many did. */
export async function attachEditedVideo(runId: string | null | undefined, path: string | null | undefined) {
  const api = globalThis.desktopApi?.library
  if (!runId || !path || !api) return 0
  let count = 0
  for (const { id, source, files } of await listSaved('editing_plan')) {
    if (source.requestId !== runId || files.some(({ role }) => role === 'edited_video')) continue
    const answer = await api.attachFile(id, { role: 'edited_video', path }).catch(() => null)
    if (answer?.success) count++
  }
  return count
}
