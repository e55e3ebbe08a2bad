import type { StageEvent } from '@/common/generation'

export type StageListener = (event: StageEvent) => void

/** Says why a job waits. A listener that fails must not end the wait. */
export function sayWaiting(summary: string, onEvent?: StageListener) {
  try {
    onEvent?.({ stage: 'queue', status: 'running', summary })
  } catch (error) {
    console.warn('[Generation] a listener failed:', error)
  }
}
