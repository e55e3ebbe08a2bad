/*
 * Renders one proposed plan as a numbered list of changes, with a warning about steps that will
 * probably change nothing. While the entry has no decision, the user gets two buttons, whose
 * clicks go to the caller's callbacks. Once the entry comes back with a decision, the list is
 * dimmed and a line with the outcome takes the place of the buttons.
 */
import { Button, cx, Icon } from '@/ui/shell/kit'
import type { PlanEntry } from './session'

const DECIDED = { applied: 'Übernommen', rejected: 'Verworfen' } as const

interface PlanCardProps {
  entry: PlanEntry
  onApply: () => void
  onReject: () => void
}

/** The changes that wait for the user's word. */
export function PlanCard({ entry: { plan, lines, decision }, onApply, onReject }: PlanCardProps) {
  // Steps that were refused and steps without effect count alike. With one of each among five
  // steps this is 2 and the plural is shown; at 0 the warning is left out.
  const refused = plan.steps.filter(({ status }) => status === 'rejected' || status === 'no_effect').length
  return (
    <section
      aria-label="Vorgeschlagene Änderungen"
      className="rounded-lg border border-line bg-surface-2 p-3"
    >
      <ol
        className={cx(
          'flex list-decimal flex-col gap-1 pl-5 text-xs marker:text-muted',
          decision && 'opacity-60',
        )}
      >
        {lines.map((line) => (
          <li key={line}>{line}</li>
        ))}
      </ol>
      {refused > 0 && (
        <p className="mt-2 text-warning text-xs">
          {refused === 1 ? 'Ein Schritt wird' : `${refused} Schritte werden`} voraussichtlich nichts ändern.
        </p>
      )}
      {decision ? (
        <p className="mt-2 flex items-center gap-1 text-muted text-xs">
          <Icon name={decision === 'applied' ? 'check' : 'close'} size={14} />
          {DECIDED[decision]}
        </p>
      ) : (
        <div className="mt-3 flex gap-2">
          <Button size="xs" onClick={onApply}>
            Übernehmen
          </Button>
          <Button size="xs" variant="ghost" onClick={onReject}>
            Verwerfen
          </Button>
        </div>
      )}
    </section>
  )
}
