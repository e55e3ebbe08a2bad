import type { StageEvent } from '@/common/generation'

export type StageListener = (event: StageEvent) => void

/** Says why a job waits, or, with an empty text, that it waits no more. A listener that fails must not end the wait. */
export function sayWaiting(summary: string, onEvent?: StageListener) {
  try {
    onEvent?.({ stage: 'queue', status: summary ? 'running' : 'done', summary })
  } catch (error) {
    console.warn('[Generation] a listener failed:', error)
  }
}
