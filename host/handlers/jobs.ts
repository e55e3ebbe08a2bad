import type { Jobs } from '@/host/bridge'
import { cancelNamed, runNamed } from '@/host/ground'
import { handle, handleRaw, type Sender } from './registry'

/** What a long piece of work may use while it runs. */
interface JobControl<Progress> {
  progress(value: Progress): void
  /** Aborted when the page cancels the job or goes away. */
  readonly signal: AbortSignal
}

const nameOf = (key: unknown) => `job ${key}`

handle('job:cancel', (_, key) => void cancelNamed(nameOf(key)))

/**
 * Answers one kind of long work: an input, progress on the way, a result. It ends with the page that asked for it,
 * and leaves nothing half-made behind when it is aborted.
 */
export function handleJob<M extends keyof Jobs>(
  message: M,
  work: (input: Jobs[M]['input'], job: JobControl<Jobs[M]['progress']>) => Promise<Jobs[M]['result']>,
) {
  handleRaw(message, (sender: Sender, key: unknown, input: unknown) => {
    const progress = (value: Jobs[M]['progress']) =>
      sender.notifyKey('job:progress', String(key), value as never)
    const run = (signal: AbortSignal) => work(input as Jobs[M]['input'], { signal, progress })
    return runNamed(nameOf(key), run, sender.gone)
  })
}
