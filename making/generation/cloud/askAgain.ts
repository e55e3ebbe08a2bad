import { withPatience } from '@/common/async'
import type { ServiceError } from '@/making/world/services'

/** Two to three minutes at the usual pace. */
const MOST_TRIES = 30
const PAUSE_MS = 5000

function isPassing(error: unknown): boolean {
  const { status = 0 } = (error ?? {}) as Partial<ServiceError>
  return status === 429 || status >= 500
}

/** Bridges a while without answers: what a service works on goes on there, and is paid for already. */
export const askAgain = <Answer>(ask: () => Promise<Answer>, pauseMs = PAUSE_MS): Promise<Answer> =>
  withPatience(ask, { pauses: Array(MOST_TRIES - 1).fill(pauseMs), isPassing })
