import type { Jobs } from '@/host/bridge'
import { handle, handleRaw, type Sender } from './registry'

/** What a long piece of work may use while it runs. */
export interface JobControl<Progress> {
  progress(value: Progress): void
  /** Aborted when the page cancels the job or goes away. */
  readonly signal: AbortSignal
}

const running = new Map<string, AbortController>()

handle('job:cancel', (_, key) => running.get(key)?.abort())

/**
 * Answers one kind of long work: an input, progress on the way, a result. It ends with the page that asked for it,
 * and leaves nothing half-made behind when it is aborted.
 */
export function handleJob<M extends keyof Jobs>(
  message: M,
  work: (input: Jobs[M]['input'], job: JobControl<Jobs[M]['progress']>) => Promise<Jobs[M]['result']>,
) {
  handleRaw(message, async (sender: Sender, key: unknown, input: unknown) => {
    const controller = new AbortController()
    const id = String(key)
    const abort = () => controller.abort()
    running.set(id, controller)
    sender.gone.addEventListener('abort', abort)
    try {
      return await work(input as Jobs[M]['input'], {
        signal: controller.signal,
        progress: (value) => sender.notifyKey('job:progress', id, value as never),
      })
    } finally {
      running.delete(id)
      sender.gone.removeEventListener('abort', abort)
    }
  })
}
