import type { RunJob } from '@/making/runs'
import { RunProgressBar, RunStatusIcon, runCount, runDisplayStatus, runStatusLabel } from '@/ui/ai/runs'
import { cx, formatElapsed, Icon, SmallButton, useSecondTicker } from '@/ui/shell/kit'

const KINDS = { pro: 'Pro-Lauf', standard: 'Standard-Lauf', auto: 'Auto-Lauf' } as const

function times({ startedAt, stepStartedAt, finishedAt }: RunJob): string {
  const now = Date.now()
  const step = stepStartedAt ? `Schritt ${formatElapsed(now - stepStartedAt)} · ` : ''
  return startedAt ? `${step}gesamt ${formatElapsed((finishedAt ?? now) - startedAt)}` : ''
}

/** The chat's run while it works, and the way to stop it. */
export function RunningJobBar({ job, onStop }: { job: RunJob | null; onStop: () => void }) {
  useSecondTicker(job !== null)
  if (!job) return null
  const { status, cancelling, done, total } = job
  const kind = KINDS[job.kind]
  return (
    <section
      aria-label={kind}
      className="flex items-center gap-3 rounded-xl border border-line bg-surface-2 p-2"
    >
      <RunStatusIcon status={runDisplayStatus(job)} />
      <div className="flex min-w-0 flex-1 flex-col gap-1">
        <p className="flex flex-wrap items-baseline gap-x-2 text-[13px]">
          <span
            role="status"
            className={cx('min-w-0 truncate font-medium', status === 'error' && 'text-error')}
          >
            {runStatusLabel(job)}
          </span>
          <span className="text-muted text-xs tabular-nums">
            {[cancelling ? '' : runCount(job), times(job)].filter(Boolean).join(' · ')}
          </span>
        </p>
        {status === 'running' && !cancelling && <RunProgressBar done={done} total={total} />}
      </div>
      <SmallButton
        disabled={cancelling}
        title={`Den laufenden ${kind} abbrechen`}
        aria-label={`${kind} stoppen`}
        onClick={onStop}
      >
        <Icon name="stop_circle" size={16} />
        {cancelling ? 'Stoppt…' : 'Stoppen'}
      </SmallButton>
    </section>
  )
}
