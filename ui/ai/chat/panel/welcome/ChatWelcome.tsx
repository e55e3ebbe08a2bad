import { type ReactNode, useState } from 'react'
import type { ChatModeId } from '@/making/chat/modes'
import { cx, Icon, PlainButton } from '@/ui/shell/kit'
import { BackendStatusRow } from './BackendStatusRow'
import { EXAMPLE_PROMPTS, GRAPHIC_PROMPTS, PRO_MODE_STEPS } from './prompts'
import { BACKEND_IDS, type BackendReport, statusMeta } from './status'

interface CollapsibleRowProps {
  label: string
  meta: string
  isError?: boolean
  defaultOpen?: boolean
  children: ReactNode
}

function CollapsibleRow(props: CollapsibleRowProps) {
  const { label, meta, isError = false, defaultOpen = false, children } = props
  const [isOpen, setOpen] = useState(defaultOpen)
  return (
    <section className="rounded-xl border border-line">
      <PlainButton
        aria-expanded={isOpen}
        className="flex h-10 w-full items-center gap-2 px-3 text-left text-[13px]"
        onClick={() => setOpen(!isOpen)}
      >
        <Icon name="chevron_right" className={cx('text-muted transition-transform', isOpen && 'rotate-90')} />
        <span className="flex-1 font-medium">{label}</span>
        <span className={cx('text-xs', isError ? 'text-error' : 'text-muted')}>{meta}</span>
      </PlainButton>
      {isOpen && <div className="pb-2">{children}</div>}
    </section>
  )
}

const ProStepRow = ({ step, index }: { step: (typeof PRO_MODE_STEPS)[number]; index: number }) => (
  <div className="flex items-start gap-3 px-4 py-1.5">
    <Icon name={step.icon} className="text-accent" />
    <div className="min-w-0 flex-1">
      <p className="text-[13px] font-medium">{step.title}</p>
      <p className="text-muted text-xs">{step.desc}</p>
    </div>
    <span className="font-mono text-[11px] text-muted">{String(index + 1).padStart(2, '0')}</span>
  </div>
)

interface ChatWelcomeProps {
  /** The chat belongs to a graphic, not to a film. */
  isGraphic?: boolean
  modelTier: ChatModeId
  backendStatus: BackendReport | null
  backendStatusLoading: boolean
  onUsePrompt?: (text: string) => void
}

export function ChatWelcome(props: ChatWelcomeProps) {
  const { isGraphic, modelTier, backendStatus, backendStatusLoading, onUsePrompt } = props
  const meta = statusMeta(backendStatus, backendStatusLoading)
  return (
    <div className="h-full overflow-y-auto">
      <div className="mx-auto flex min-h-full max-w-180 flex-col justify-center gap-6 px-4 py-6">
        <header className="text-center">
          <h2 className="text-xl font-bold">Sag, was passieren soll</h2>
          <p className="mx-auto mt-2 max-w-120 text-[13px] text-muted">
            {isGraphic
              ? 'Beschreibe deine Grafik. Die KI zeichnet, beschriftet und bewegt — ganz ohne Fachbegriffe.'
              : 'Beschreibe dein Video oder füge eigenes Material hinzu. Die KI hilft beim Schreiben, Schneiden und Gestalten — ganz ohne Fachbegriffe.'}
          </p>
        </header>
        {onUsePrompt && (
          <div className="grid grid-cols-[repeat(auto-fit,minmax(min(300px,100%),1fr))] gap-2">
            {(isGraphic ? GRAPHIC_PROMPTS : EXAMPLE_PROMPTS).map(({ icon, text }) => (
              <PlainButton
                key={icon}
                onClick={() => onUsePrompt(text)}
                className="flex gap-3 rounded-xl border border-line p-3 text-left text-[13px] text-muted transition-colors hover:border-text/25 hover:text-text"
              >
                <Icon name={icon} size={20} className="shrink-0 text-accent" />
                {text}
              </PlainButton>
            ))}
          </div>
        )}
        <div className="flex flex-col gap-2">
          {modelTier === 'pro' && (
            <CollapsibleRow label="Pro-Modus — Ablauf" meta={`${PRO_MODE_STEPS.length} Schritte`}>
              {PRO_MODE_STEPS.map((step, index) => (
                <ProStepRow key={step.icon} step={step} index={index} />
              ))}
            </CollapsibleRow>
          )}
          <CollapsibleRow
            label="Systemstatus"
            meta={meta.text}
            isError={meta.isError}
            defaultOpen={meta.isError}
          >
            {BACKEND_IDS.map((id) => (
              <BackendStatusRow
                key={id}
                id={id}
                status={backendStatus?.[id]}
                loading={backendStatusLoading && !backendStatus?.[id]}
              />
            ))}
          </CollapsibleRow>
        </div>
      </div>
    </div>
  )
}
