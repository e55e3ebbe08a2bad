/*
 * Draws a boxed icon for a status and a thin bar for progress. The icon takes the statuses of runs
 * and of chat steps alike, so one table serves both.
 */
import type { StepStatus } from '@/making/chat/messages'
import { cx, Icon, Spinner } from '@/ui/shell/kit'
import type { RunDisplayStatus } from './status'

const BOX = 'inline-flex size-7 shrink-0 items-center justify-center rounded-md border'

const WAITS = 'border-line bg-text/5 text-muted'
const STATUS_ICONS = {
  waiting: ['hourglass_top', WAITS],
  skipped: ['stop', WAITS],
  error: ['error', 'border-error/50 text-error'],
  done: ['check', 'border-transparent bg-accent/12 text-accent'],
} as const

export function RunStatusIcon({ status }: { status: RunDisplayStatus | StepStatus }) {
  // Has to come first: 'running' shows a spinner and has no entry in STATUS_ICONS.
  if (status === 'running')
    return (
      <span className={cx(BOX, 'border-line bg-text/5')}>
        <Spinner size={12} inline />
      </span>
    )
  const [icon, look] = STATUS_ICONS[status]
  return (
    <span className={cx(BOX, look)}>
      <Icon name={icon} size={16} />
    </span>
  )
}

interface RunProgressBarProps {
  done?: number
  total?: number
  failed?: boolean
}

export function RunProgressBar({ done = 0, total = 0, failed = false }: RunProgressBarProps) {
  // The negated comparison turns away NaN as well as zero and negative totals, so the division
  // below is sound.
  if (!(total > 0)) return null
  // 3 of 7 gives 43; a done above total stays at 100.
  const percent = Math.min(100, Math.round((done / total) * 100))
  return (
    <div
      role="progressbar"
      aria-label="Fortschritt"
      aria-valuenow={percent}
      className="h-0.5 overflow-hidden rounded-full bg-text/10"
    >
      <div
        className={cx('h-full transition-[width] duration-200', failed ? 'bg-error' : 'bg-accent')}
        style={{ width: `${percent}%` }}
      />
    </div>
  )
}
