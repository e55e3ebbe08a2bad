import { withPatience } from '@/common/async'
import type { ServiceError } from '@/making/world/services'

/** Five minutes: a network may be gone for so long. */
const PAUSES_MS = Array<number>(60).fill(5000)

function isPassing(error: unknown): boolean {
  const { status = 0 } = (error ?? {}) as Partial<ServiceError>
  return status === 429 || status >= 500
}

/** Bridges a while without answers: what a service works on goes on there, and is paid for already. */
export const askAgain = <Answer>(ask: () => Promise<Answer>): Promise<Answer> =>
  withPatience(ask, { pauses: PAUSES_MS, isPassing })
