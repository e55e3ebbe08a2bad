/*
 * Connects the link downloads to the app's channels. Each download runs under a name made from its
 * job id, by which `link:cancel` finds it again, and its progress goes back to the sender with
 * that id. The other channels work on stored files by their path.
 */
import { randomUUID } from 'node:crypto'
import { cancelNamed, onHostEvent, runNamed } from '@/host/ground'
import { handle, handleAnswering } from '@/host/handlers'
import { downloadLink } from './download'
import { TooLong } from './page'
import { forgetFile, keepFor, originOf, removeLeftovers } from './store'

const nameOf = (jobId: string) => `link ${jobId}`

/** Videos from the web as local files, and the links they came from. */
export function registerLinkDownloadHandlers() {
  handleAnswering('link:download', async (sender, url, options) => {
    const jobId = options?.jobId || randomUUID()
    const work = (signal: AbortSignal) =>
      downloadLink(url, options ?? {}, {
        signal,
        onProgress: (progress) => sender.notify('link:progress', { jobId, ...progress }),
      })
    try {
      return { success: true as const, ...(await runNamed(nameOf(jobId), work, sender.gone)) }
    } catch (error) {
      // The length goes back as data, so the caller can react to it; other errors are passed on.
      if (!(error instanceof TooLong)) throw error
      return { success: false as const, error: error.message, lengthS: error.lengthS }
    }
  })
  handle('link:cancel', (_, jobId) => ({ success: true as const, cancelled: cancelNamed(nameOf(jobId)) }))
  handleAnswering('link:urlForPath', async (_, path) => ({
    success: true as const,
    ...(await originOf(path)),
  }))
  handleAnswering('link:forget', async (_, path) => {
    await forgetFile(path)
    return { success: true as const }
  })
  // Such a medium is played from where it lies. `keepFor` ignores paths outside the store's
  // folder.
  onHostEvent('mediumImported', ({ record }) =>
    record.storage === 'external' ? keepFor(record.original_path) : undefined,
  )
  void removeLeftovers()
}
