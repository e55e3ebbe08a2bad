/*
 * Turns a run's fields into what its card shows: one of four display statuses, a German status
 * text and a count. The functions keep no state.
 */
import type { RunJob, RunKind, RunStatus } from '@/making/runs'

export type RunDisplayStatus = 'running' | 'waiting' | 'done' | 'error'

/**
 * A status that is absent here, such as 'committing', is displayed as 'running'.
 */
const DISPLAYED: Partial<Record<RunStatus, RunDisplayStatus>> = {
  gate: 'waiting',
  waiting: 'waiting',
  'awaiting-editor': 'waiting',
  done: 'done',
  error: 'error',
}
export const runDisplayStatus = ({ status }: Pick<RunJob, 'status'>): RunDisplayStatus =>
  DISPLAYED[status] ?? 'running'

const DONE: Record<RunKind, string> = {
  pro: 'Fertig — das Video ist im Chat',
  standard: 'Fertig — die Antwort steht im Chat',
  auto: 'In die Timeline übernommen',
}

type Shown = Pick<RunJob, 'status' | 'kind' | 'review' | 'error' | 'cancelling' | 'label'>

export function runStatusLabel({ status, kind, review, error, cancelling, label }: Shown): string {
  // Only the default branch looks at cancelling, so a run at a gate keeps its waiting text while
  // it is being cancelled.
  switch (status) {
    case 'gate':
      return 'Wartet auf Freigabe'
    case 'waiting':
      return review ? 'Wartet auf deine Freigabe im Chat' : 'Wartet auf Antworten im Chat'
    case 'awaiting-editor':
      return 'Wartet auf den Editor'
    case 'committing':
      return 'Wird in die Timeline übernommen'
    case 'done':
      return DONE[kind]
    case 'error':
      // An empty error message also ends in "Fehlgeschlagen".
      return error || 'Fehlgeschlagen'
    default:
      return cancelling ? 'Wird abgebrochen…' : label || 'Läuft'
  }
}

/** "3/7", or nothing without a known end. */
export const runCount = ({ done, total }: { done?: number; total?: number }): string =>
  total && total > 0 ? `${done ?? 0}/${total}` : ''
