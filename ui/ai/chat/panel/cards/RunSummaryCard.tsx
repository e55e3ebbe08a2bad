import { counted } from '@/common/basics'
import { elapsedOf, type MessageOf } from '@/making/chat/messages'
import { cx, formatElapsed, Icon, SmallButton } from '@/ui/shell/kit'
import { copyAndTell } from '@/ui/shell/toast'
import type { CardProps } from '../useChatActions'

const OUTCOMES: Readonly<Record<string, string>> = {
  done: 'Fertig',
  error: 'Fehlgeschlagen',
  cancelled: 'Abgebrochen',
}

function summaryLine(message: MessageOf<'run_summary'>): string {
  const { gpuMean, gpuPeak, steps } = message
  const elapsed = elapsedOf(message)
  const peak = Number.isFinite(gpuPeak) ? ` (Spitze ${gpuPeak} %)` : ''
  return [
    `Gesamt ${elapsed === null ? '' : formatElapsed(elapsed)}`,
    Number.isFinite(gpuMean) ? `GPU ⌀ ${gpuMean} %${peak}` : '',
    steps ? counted(steps, 'Schritt', 'Schritte') : '',
  ]
    .filter(Boolean)
    .join(' · ')
}

export function RunSummaryCard({ message, onRetryTurn }: CardProps<'run_summary'>) {
  const { credits = [] } = message
  const failed = message.outcome === 'error'
  return (
    <section
      aria-label="Ergebnis des Laufs"
      className={cx(
        'flex flex-wrap items-center gap-x-2 gap-y-1 px-1 text-xs',
        failed ? 'text-error' : 'text-muted',
      )}
    >
      <Icon name={failed ? 'error' : 'flag'} size={16} />
      <span className="font-semibold">{OUTCOMES[message.outcome] ?? 'Lauf beendet'}</span>
      <span className="tabular-nums">{summaryLine(message)}</span>
      {credits.length > 0 && (
        <SmallButton
          title={credits.join('\n')}
          onClick={() =>
            void copyAndTell(credits.join('\n'), 'Die Quellenangaben sind in der Zwischenablage.')
          }
        >
          Quellen kopieren
        </SmallButton>
      )}
      {failed && onRetryTurn && (
        <SmallButton title="Den letzten Auftrag noch einmal versuchen (/retry)" onClick={onRetryTurn}>
          Nochmal versuchen
        </SmallButton>
      )}
    </section>
  )
}
