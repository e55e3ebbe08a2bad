/*
 * Draws the card for one run: its icon, name and status text, plus a count and progress bar while
 * it works. A press outside the card's own controls reaches a button that covers the whole card
 * and calls onOpen; the content layers let pointer events through, and the buttons inside them
 * take those events back. Decisions go straight to runRegistry, while opening is left to the
 * caller. The card's only state is whether the cancel question has been asked for.
 */
import { useState } from 'react'
import { counted } from '@/common/basics'
import { isActiveRunStatus, type RunJob, runRegistry } from '@/making/runs'
import { cx, IconButton, Modal, PlainButton, SmallButton } from '@/ui/shell/kit'
import { RunProgressBar, RunStatusIcon } from './pieces'
import { runCount, runDisplayStatus, runStatusLabel } from './status'

/**
 * Stands in, by the run's kind, for a project name that is missing or empty.
 */
const NAMELESS = { pro: 'Pro-Modus', standard: 'Standard-Modus', auto: 'Auto-Video' } as const

/**
 * Asks for the go-ahead while a run is in status 'gate'. An estimate with its own question
 * replaces the price line and turns the buttons into Ja and Nein. Otherwise a costUsd of 1.5
 * without a shotCount reads "~$1.50 · — Clips".
 */
function Costs({ id, gate }: Pick<RunJob, 'id' | 'gate'>) {
  const estimate = gate?.estimate
  // Without an estimate the run counts as within budget. Over budget the text turns red, but the
  // label "Trotzdem" appears only if the estimate has no question.
  const isDear = estimate?.overBudget ?? false
  return (
    <div className="flex flex-wrap items-center gap-2">
      <span className={cx('w-full text-xs tabular-nums', isDear ? 'text-error' : 'text-muted')}>
        {estimate?.question ??
          `~$${(estimate?.costUsd ?? 0).toFixed(2)} · ${estimate?.shotCount ? counted(estimate.shotCount, 'Clip', 'Clips') : '— Clips'}`}
      </span>
      <SmallButton variant="primary" onClick={() => runRegistry.decideGate(id, true)}>
        {estimate?.question ? 'Ja' : isDear ? 'Trotzdem' : 'Starten'}
      </SmallButton>
      <SmallButton variant="ghost" onClick={() => runRegistry.decideGate(id, false)}>
        {estimate?.question ? 'Nein' : 'Verwerfen'}
      </SmallButton>
    </div>
  )
}

/** Whoever only wants the card out of the way presses the same cross. */
const CancelQuestion = ({
  name,
  onCancel,
  onClose,
}: Record<'onCancel' | 'onClose', () => void> & { name: string }) => (
  <Modal
    title="Lauf abbrechen?"
    variant="plain"
    bodyClassName="mt-2 mb-5"
    onClose={onClose}
    cancelLabel="Weiterlaufen lassen"
    confirmLabel="Lauf abbrechen"
    onConfirm={onCancel}
  >
    <p className="text-[13px] text-muted">
      Die KI arbeitet noch an „{name}“. „weiter“ im Chat macht später dort weiter.
    </p>
  </Modal>
)

/** One run whose chat is out of sight. */
export function RunToast({ job, onOpen }: { job: RunJob; onOpen: (job: RunJob) => void }) {
  const { id, status, cancelling } = job
  const [isAsking, setAsking] = useState(false)
  // Decides what the cross does: an active run asks first, an ended one is dismissed at once. The
  // question is also tied to this, so it disappears if the run ends while it is open.
  const isActive = isActiveRunStatus(status)
  // A run being cancelled can still have the status 'running'; its count and bar are hidden then.
  const isWorking = status === 'running' && !cancelling
  // An empty name has to fall back too, which ?? would not do.
  const name = job.projectName || NAMELESS[job.kind]
  return (
    <section
      aria-label={`Lauf: ${name}`}
      className="pointer-events-auto relative flex animate-pop-in gap-3 rounded-xl border border-line bg-surface-2 p-3 shadow-float hover:border-text/25"
    >
      {/* Under the card's own buttons: everywhere else a press opens the run. */}
      <PlainButton
        title="Zum Chat dieses Laufs"
        aria-label={`${name}: Zum Chat dieses Laufs`}
        className="absolute inset-0 rounded-xl"
        onClick={() => onOpen(job)}
      />
      <div className="pointer-events-none relative">
        <RunStatusIcon status={runDisplayStatus(job)} />
      </div>
      <div className="pointer-events-none relative flex min-w-0 flex-1 flex-col gap-1.5 [&_button]:pointer-events-auto">
        <h3 className="truncate pr-6 text-[13px] leading-4 font-semibold">{name}</h3>
        <p className={cx('flex gap-2 text-xs', status === 'error' ? 'text-error' : 'text-muted')}>
          <span className="line-clamp-2 min-w-0 flex-1 wrap-anywhere">{runStatusLabel(job)}</span>
          {isWorking && <span className="tabular-nums">{runCount(job)}</span>}
        </p>
        {isWorking && <RunProgressBar done={job.done} total={job.total} />}
        {status === 'gate' && <Costs id={id} gate={job.gate} />}
        {(status === 'awaiting-editor' || !isActive) && (
          <SmallButton
            variant={isActive ? 'primary' : 'secondary'}
            className="self-start"
            onClick={() => onOpen(job)}
          >
            {job.projectPath ? 'Öffnen' : 'Zum Chat'}
          </SmallButton>
        )}
      </div>
      {!(isActive && cancelling) && (
        <IconButton
          icon="close"
          iconSize={14}
          title={isActive ? 'Abbrechen' : 'Ausblenden'}
          className="absolute! top-2 right-2 size-6!"
          onClick={() => (isActive ? setAsking(true) : runRegistry.dismiss(id))}
        />
      )}
      {isAsking && isActive && !cancelling && (
        <CancelQuestion name={name} onCancel={() => runRegistry.stop(id)} onClose={() => setAsking(false)} />
      )}
    </section>
  )
}
