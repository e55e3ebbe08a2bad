import { mayFail } from '@/common/basics'
import type { StageEvent } from '@/common/generation'

export type StageListener = (event: StageEvent) => void

/** Says why a job waits, or, with an empty text, that it waits no more. A listener that fails must not end the wait. */
export function sayWaiting(summary: string, onEvent?: StageListener) {
  mayFail('[Generation] a listener failed:', () =>
    onEvent?.({ stage: 'queue', status: summary ? 'running' : 'done', summary }),
  )
}
