import { withStop } from '@/common/async'
import { generateId } from '@/common/basics'
import type { LinkOptions, Section } from '@/host/bridge'

/** Loads a video or a part of it; stopped, the download ends too. */
export async function loadLink(url: string, options: LinkOptions, signal?: AbortSignal) {
  signal?.throwIfAborted()
  const link = globalThis.desktopApi?.link
  if (!link) throw new Error('kein Link-Download in dieser App')
  const jobId = generateId('link')
  const stop = () => link.cancel(jobId).catch(() => {})
  const answer = await withStop(signal, stop, () => link.download(url, { ...options, jobId }))
  signal?.throwIfAborted()
  if (!answer.success || !answer.path)
    throw new Error((!answer.success && answer.error) || 'Download fehlgeschlagen')
  return answer
}

/** Loads a stretch of a video that lies here already, with the same sound. */
export async function loadStretch(url: string, section: Section, signal?: AbortSignal, path?: string) {
  const known = path ? await globalThis.desktopApi?.link.urlForPath(path).catch(() => null) : null
  const language = known?.success ? known.language : undefined
  return loadLink(url, { section, ...(language && { language }) }, signal)
}
