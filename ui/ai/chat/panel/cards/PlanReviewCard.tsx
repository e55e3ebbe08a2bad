import { counted } from '@/common/basics'
import { recallPlan } from '@/making/agent'
import type { ReviewedPlan } from '@/making/chat/messages'
import { SmallButton } from '@/ui/shell/kit'
import { undoKey } from '../../commands'
import type { CardProps } from '../useChatActions'
import { CardFrame, Outcome } from './CardFrame'

const Steps = ({ steps }: Pick<ReviewedPlan, 'steps'>) => (
  <ol className="flex max-h-64 flex-col gap-1 overflow-y-auto">
    {steps.map(({ label, findings }, index) => (
      <li key={index} className="flex gap-2">
        <span className="w-6 shrink-0 text-right text-muted tabular-nums">{index + 1}.</span>
        <div className="min-w-0">
          <p className="wrap-anywhere">{label}</p>
          {findings?.length > 0 && (
            <p className="text-error text-xs">{findings.map(({ message }) => message).join(' · ')}</p>
          )}
        </div>
      </li>
    ))}
  </ol>
)

/** What the check found, and what of a written plan came to nothing. */
function Doubts({ plan }: { plan: ReviewedPlan }) {
  const { errorCount = 0, warningCount = 0 } = (plan.report ?? {}) as Record<string, number | undefined>
  const dropped = plan.lowering?.dropped ?? []
  const warnings = (plan.lowering?.warnings ?? []) as string[]
  return (
    <>
      {!plan.checked && (
        <p className="text-muted text-xs">Nicht geprüft — der Timeline-Checker war nicht erreichbar.</p>
      )}
      {errorCount > 0 && (
        <p className="text-error text-xs">
          {`${errorCount} Fehler im Ergebnis`}
          {warningCount > 0 && `, ${counted(warningCount, 'Warnung', 'Warnungen')}`}
        </p>
      )}
      {dropped.length > 0 && (
        <div className="flex flex-col gap-1 text-xs">
          <h4 className="font-medium text-error">{dropped.length} Planzeile(n) ohne Wirkung</h4>
          <ul className="max-h-24 overflow-y-auto font-mono text-muted">
            {dropped.map((line) => (
              <li key={line}>{line}</li>
            ))}
          </ul>
          <p className="text-muted">
            Diese Zeilen wurden nicht in Schnitte übersetzt. Der Rest des Plans schon.
          </p>
        </div>
      )}
      {warnings.length > 0 && (
        <details className="text-muted text-xs">
          <summary>{warnings.length} Hinweis(e) zur Umsetzung</summary>
          <ul className="mt-1 list-disc pl-4">
            {warnings.map((line) => (
              <li key={line}>{line}</li>
            ))}
          </ul>
        </details>
      )}
    </>
  )
}

type FooterProps = CardProps<'review_plan'> & { plan: ReviewedPlan }

function Applied({ message, onRenderPreview, renderingMsgId }: FooterProps) {
  const { id, appliedCount = 0, headless, restored } = message
  const changes = appliedCount === 1 ? '1 Änderung' : `${appliedCount} Änderungen`
  return (
    <div className="flex flex-wrap items-center justify-between gap-2">
      <Outcome icon="check">
        {headless
          ? `${changes} in die Projektdatei geschrieben — beim nächsten Öffnen sichtbar, zurücknehmen geht mit /undo`
          : `${changes} angewendet — ${undoKey()} macht ${appliedCount === 1 ? 'sie' : 'alle zusammen'} rückgängig`}
      </Outcome>
      {onRenderPreview && !restored && (
        <SmallButton
          title="Die Timeline so rendern, wie sie jetzt ist"
          disabled={Boolean(renderingMsgId)}
          onClick={() => onRenderPreview(id)}
        >
          {renderingMsgId === id ? 'Rendert…' : 'Vorschau rendern'}
        </SmallButton>
      )}
    </div>
  )
}

function Footer(props: FooterProps) {
  const { message, plan, onPlanDecision, onRetryTurn } = props
  const { id, decision, applyError, restored } = message
  if (decision === 'applied') return <Applied {...props} />
  if (decision === 'discarded') return <Outcome icon="block">Verworfen</Outcome>
  if (decision === 'stale')
    return (
      <div className="flex flex-wrap items-center gap-2">
        <p className="min-w-48 flex-1 text-error text-xs">{applyError}</p>
        {onRetryTurn && (
          <SmallButton title="Den Auftrag noch einmal senden" onClick={onRetryTurn}>
            Erneut senden
          </SmallButton>
        )}
      </div>
    )
  if (plan.calls?.length)
    return (
      <div className="flex flex-wrap items-center gap-2">
        <SmallButton
          variant="primary"
          className="h-auto! min-h-7 max-w-full whitespace-normal! py-1"
          title="Bis hierher ist nichts geändert. Erst dieser Knopf schreibt die Änderungen in die Zeitleiste des Projekts."
          onClick={() => onPlanDecision(id, 'apply')}
        >
          Änderungen in die Zeitleiste übernehmen
        </SmallButton>
        <SmallButton variant="ghost" onClick={() => onPlanDecision(id, 'discard')}>
          Verwerfen
        </SmallButton>
        {applyError && (
          <span role="alert" className="min-w-0 flex-1 wrap-anywhere text-error text-xs">
            {applyError}
          </span>
        )}
      </div>
    )
  return (
    <p className="text-muted text-xs">
      {restored
        ? 'Dieser Plan stammt aus einer früheren Sitzung und lässt sich nicht mehr anwenden. Frag noch einmal.'
        : 'Aus diesem Plan ließ sich kein einziger Schnitt ableiten.'}
    </p>
  )
}

/** Changes that wait for the user's word, as a whole. */
export function PlanReviewCard(props: CardProps<'review_plan'>) {
  const { message } = props
  const plan = recallPlan(message.id, message.plan)
  const steps = plan.steps ?? []
  return (
    <CardFrame
      icon="rate_review"
      title="Geplante Änderungen"
      aside={<span className="text-muted text-xs tabular-nums">{steps.length}</span>}
    >
      <Steps steps={steps} />
      <Doubts plan={plan} />
      <Footer {...props} plan={plan} />
    </CardFrame>
  )
}
