import { cancelJob, type ReverseOptions, reverseClip } from './service'

/** The part of the host's request handling that this service registers itself with. */
interface ReverseClipHost {
  // biome-ignore lint/suspicious/noExplicitAny: what pages send is checked by whoever reads it
  handle(message: string, handler: (sender: { gone: AbortSignal }, ...args: any[]) => unknown): void
  /** Tells the main window. */
  notify(message: string, payload: unknown): void
}

export function setupReverseClipHandlers({ handle, notify }: ReverseClipHost) {
  handle(
    'reverseClip:process',
    async (
      sender,
      jobId: string,
      sourcePath: string,
      options: ReverseOptions,
      projectPath: string | null,
    ) => {
      try {
        const tell = (progress: number) => notify('reverseClip:progress', { jobId, progress })
        const result = await reverseClip(jobId, sourcePath, options ?? {}, projectPath, tell, sender.gone)
        notify('reverseClip:complete', { jobId, ...result })
        return result
      } catch (error) {
        notify('reverseClip:error', { jobId, error: (error as Error).message })
        throw error
      }
    },
  )
  handle('reverseClip:cancel', (_, jobId: string) => ({ success: cancelJob(jobId) }))
}

export { cancelJob, reverseClip }
