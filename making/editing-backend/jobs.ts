import { abortableSleep } from '@/common/async'
import { type DuzJob, getJob } from './dashboard'
import { DuzDashboardClientError } from './request'

const BETWEEN_MS = 2000
/** A job goes on while its backend can't be reached. */
const PATIENCE_MS = 300_000

interface PollOptions {
  signal?: AbortSignal
  onTick?(job: DuzJob): void
  intervalMs?: number
  patienceMs?: number
}

export async function pollJobUntilTerminal(jobId: string, options: PollOptions = {}): Promise<DuzJob> {
  const { signal, onTick, intervalMs = BETWEEN_MS, patienceMs = PATIENCE_MS } = options
  // Counted, as by the clock it would have been away for as long as this computer slept.
  let misses = 0
  for (;;) {
    signal?.throwIfAborted()
    const job = await getJob(jobId, { signal }).catch((error) => {
      const isAway = error instanceof DuzDashboardClientError && (error.isNetwork || error.status >= 500)
      if (!isAway || ++misses * intervalMs >= patienceMs) throw error
      return null
    })
    if (job) {
      misses = 0
      onTick?.(job)
      if (job.status === 'completed' || job.status === 'failed') return job
    }
    await abortableSleep(intervalMs, signal)
  }
}
