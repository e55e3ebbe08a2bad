import { clock } from '@/common/time'
import type { MessageOf } from '@/making/chat/messages'
import { Icon, ProgressBar, useSecondTicker } from '@/ui/shell/kit'
import { percentIn, remainingText, secondsSince } from './progress'

interface PendingProps {
  title: string
  /** Behind the title. */
  time?: string
  badge: string
  percent: number | null
  line: string
}

const Pending = ({ title, time, badge, percent, line }: PendingProps) => (
  <section
    aria-label={title}
    className="flex flex-col gap-2 rounded-xl border border-line bg-surface-2 p-3 text-[13px]"
  >
    <header className="flex flex-wrap items-center gap-x-2 gap-y-1">
      <Icon name="progress_activity" className="animate-spin text-accent" />
      <h3 className="min-w-0 flex-1 font-semibold wrap-anywhere">{title}</h3>
      {time && <span className="font-mono text-muted text-xs tabular-nums">{time}</span>}
      <span className="shrink-0 rounded-full bg-text/8 px-2 py-px font-mono text-[11px] text-muted tabular-nums">
        {badge}
      </span>
    </header>
    {percent !== null && <ProgressBar value={percent / 100} label={title} />}
    {line && (
      <p className="truncate text-muted text-xs" title={line}>
        {line}
      </p>
    )}
  </section>
)

const joined = (...parts: string[]) => parts.filter(Boolean).join(' · ')
const since = (seconds: number) => `seit ${clock(seconds)}`

function renderTitle({ statusText = '', restored, step }: MessageOf<'pro_render_pending'>): string {
  if (restored || /gerendert|exportiert/i.test(statusText)) return 'Schritt 5 — Render läuft'
  return step === 'sharp' ? 'Schritt 5 — Scharfe Ausschnitte' : 'Schritt 5 — Schnitt wird umgesetzt'
}

/** A cut on its way into its project, and the film that is made of it. */
export function RenderPendingCard({ message }: { message: MessageOf<'pro_render_pending'> }) {
  const { statusText = '', stepStartedAt, autoEditJobId, restored } = message
  const isTimed = Boolean(stepStartedAt) && !restored
  useSecondTicker(isTimed)
  const percent = percentIn(statusText)
  const elapsed = secondsSince(stepStartedAt)
  const where = percent === null ? (autoEditJobId ? 'DUZ' : 'lokal') : `${percent}%`
  return (
    <Pending
      title={renderTitle(message)}
      time={isTimed ? joined(since(elapsed), remainingText(elapsed, percent)) : ''}
      badge={restored ? 'wird geprüft…' : where}
      percent={percent}
      line={statusText}
    />
  )
}

/** A video that is being looked at and listened to. */
export function AnalysisPendingCard({ message }: { message: MessageOf<'pro_analysis_pending'> }) {
  const { clip, startedAt, statusText = '' } = message
  useSecondTicker(true)
  const percent = percentIn(statusText)
  const elapsed = secondsSince(startedAt)
  const step = clip?.startsWith('Target') ? 'Schritt 3' : 'Schritt 2'
  return (
    <Pending
      title={`${step} — ${clip ? `${clip} wird analysiert` : 'Analyse läuft'}`}
      badge={percent === null ? since(elapsed) : `${percent}%`}
      percent={percent}
      line={
        statusText &&
        joined(statusText, percent === null ? '' : since(elapsed), remainingText(elapsed, percent))
      }
    />
  )
}
