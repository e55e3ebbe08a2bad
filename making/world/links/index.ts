import { generateId } from '@/common/basics'
import { desktop, type LinkOptions } from '@/host/bridge'

/** Loads a video or a part of it; stopped, the download ends too. */
export async function loadLink(url: string, options: LinkOptions, signal?: AbortSignal) {
  signal?.throwIfAborted()
  const { link } = desktop()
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
