import { useState } from 'react'
import { CopyButton, cx, Icon, PlainButton } from '@/ui/shell/kit'
import {
  BACKEND_LABELS,
  type BackendId,
  type BackendStatus,
  backendErrorFields,
  type ErrorField,
  formatErrorReport,
} from './status'

type Look = 'loading' | 'ok' | 'unset' | 'failed'
const DOTS: Record<Look, { name: string; look: string; badge: string }> = {
  loading: { name: 'lädt', look: 'animate-pulse bg-muted', badge: '…' },
  ok: { name: 'ok', look: 'bg-accent shadow-[0_0_6px_var(--color-accent)]', badge: 'OK' },
  unset: { name: 'nicht eingerichtet', look: 'bg-muted', badge: 'AUS' },
  failed: { name: 'fehler', look: 'bg-error', badge: 'FEHLER' },
}

const StatusDot = ({ look }: { look: Look }) => (
  <span
    role="img"
    aria-label={DOTS[look].name}
    className={cx('size-2 shrink-0 rounded-full', DOTS[look].look)}
  />
)

interface BackendErrorDetailsProps {
  label: string
  reason?: string | null
  fields: readonly ErrorField[]
}

const BackendErrorDetails = ({ label, reason, fields }: BackendErrorDetailsProps) => (
  <div className="flex flex-col gap-2 px-4 pb-3 text-xs">
    <div className="flex items-center justify-between">
      <h4 className="font-medium">Vollständige Meldung</h4>
      <CopyButton title="In Zwischenablage kopieren" text={formatErrorReport(label, reason, fields)} />
    </div>
    <pre className="whitespace-pre-wrap select-text wrap-anywhere">{reason || '(keine)'}</pre>
    {fields.map((field) => (
      <div key={field.key}>
        <h5 className="text-muted">{field.label}</h5>
        <p
          className={cx(
            'font-mono select-text wrap-anywhere',
            field.pre && 'max-h-40 overflow-y-auto rounded bg-text/5 p-2 whitespace-pre-wrap',
          )}
        >
          {field.value}
        </p>
      </div>
    ))}
  </div>
)

interface BackendStatusRowProps {
  id: BackendId
  status?: BackendStatus | null
  loading: boolean
}

/** Whether a service answers; a failed one opens to what it said. */
export function BackendStatusRow({ id, status, loading }: BackendStatusRowProps) {
  const [isOpen, setOpen] = useState(false)
  const label = status?.label ?? BACKEND_LABELS[id]
  const found = status?.ok ? 'ok' : status?.code === 'unconfigured' ? 'unset' : 'failed'
  const look: Look = loading ? 'loading' : found
  const isFailed = look === 'failed'
  const fields = isFailed ? backendErrorFields(status) : []
  const canOpen = fields.length > 0
  const said = {
    loading: 'Prüfe…',
    ok: 'API-Key funktioniert.',
    unset: 'Nicht eingerichtet. Adresse und Schlüssel stehen in den Einstellungen.',
    failed: status?.reason || 'Nicht erreichbar.',
  }[look]
  const content = (
    <>
      <StatusDot look={look} />
      <span className="min-w-0 flex-1">
        <span className="block text-[13px] font-medium">{label}</span>
        <span className={cx('block text-xs wrap-anywhere', isFailed ? 'text-error' : 'text-muted')}>
          {said}
        </span>
      </span>
      <span className={cx('text-[11px] font-medium', isFailed ? 'text-error' : 'text-muted')}>
        {DOTS[look].badge}
      </span>
      {canOpen && <Icon name="expand_more" className={cx('transition-transform', isOpen && 'rotate-180')} />}
    </>
  )
  const row = 'flex w-full items-center gap-3 px-4 py-2 text-left'
  return (
    <div>
      {canOpen ? (
        <PlainButton aria-expanded={isOpen} className={row} onClick={() => setOpen(!isOpen)}>
          {content}
        </PlainButton>
      ) : (
        <div className={row}>{content}</div>
      )}
      {isOpen && canOpen && <BackendErrorDetails label={label} reason={status?.reason} fields={fields} />}
    </div>
  )
}
