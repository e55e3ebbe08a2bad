import { generateId } from '@/common/basics'
import { desktop, type LinkOptions, type Section } from '@/host/bridge'

/** Loads a video or a part of it; stopped, the download ends too. */
export async function loadLink(url: string, options: LinkOptions, signal?: AbortSignal) {
  signal?.throwIfAborted()
  const link = globalThis.desktopApi?.link
  if (!link) throw new Error('kein Link-Download in dieser App')
  const jobId = generateId('link')
  const stop = () => void link.cancel(jobId).catch(() => {})
  signal?.addEventListener('abort', stop, { once: true })
  const answer = await link
    .download(url, { ...options, jobId })
    .finally(() => signal?.removeEventListener('abort', stop))
  signal?.throwIfAborted()
  if (!answer.success || !answer.path)
    throw new Error((!answer.success && answer.error) || 'Download fehlgeschlagen')
  return answer
}

/** Loads a stretch of a video that lies here already, with the same sound. */
export async function loadStretch(url: string, section: Section, signal?: AbortSignal, path?: string) {
  const known = path
    ? await desktop()
        .link.urlForPath(path)
        .catch(() => null)
    : null
  const language = known?.success ? known.language : undefined
  return loadLink(url, { section, ...(language && { language }) }, signal)
}
