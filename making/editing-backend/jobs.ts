import { abortableSleep, whenSilent } from '@/common/async'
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
  let isGone = false
  const { timer, heard } = whenSilent(patienceMs, () => {
    isGone = true
  })
  try {
    for (;;) {
      signal?.throwIfAborted()
      const job = await getJob(jobId, { signal }).catch((error) => {
        const isAway = error instanceof DuzDashboardClientError && (error.isNetwork || error.status >= 500)
        if (!isAway || isGone) throw error
        return null
      })
      if (job) {
        heard()
        onTick?.(job)
        if (job.status === 'completed' || job.status === 'failed') return job
      }
      await abortableSleep(intervalMs, signal)
    }
  } finally {
    clearTimeout(timer)
  }
}
