/*
 * Shows a collapsible strip that names the services that don't answer, with a reason for each.
 * findMissing joins the account service's status with the probes of two backends and keeps the
 * failures. The component looks when it mounts and when the user comes back to the window; the
 * refresh button does the same with force set.
 */
import { useCallback, useEffect, useState } from 'react'
import { Icon, IconButton } from '@/ui/shell/kit'
import { probeBackends } from './backendStatus'
import type { ProbeRecord } from './probe'

/** The one that the application brings itself. */
async function probeAccounts(): Promise<ProbeRecord[]> {
  // Without the desktop host, or when the query fails, there is no status, and the account service
  // is then not listed as missing.
  const status = await globalThis.desktopApi?.zqapi.status().catch(() => null)
  // A service that is still starting isn't reported either.
  if (!status || status.running || status.starting) return []
  const reason = `Änderungen werden nicht vorab geprüft.${status.error ? ` (${status.error})` : ''}`
  return [{ ok: false, code: 'unreachable', reason, label: 'Konto-Dienst' }]
}

async function findMissing(force: boolean): Promise<ProbeRecord[]> {
  const [{ duz, mgw }, accounts] = await Promise.all([probeBackends({ force }), probeAccounts()])
  return [...accounts, duz, mgw].filter(({ ok }) => !ok)
}

/** Which services behind the editor are missing, and why; nothing while all answer. */
export function BackendNotice() {
  const [missing, setMissing] = useState<ProbeRecord[]>([])
  // The empty dependency list keeps this function the same across renders, so the effect below
  // doesn't subscribe anew each time. Force reaches only probeBackends; the account service is
  // asked directly on each look.
  const look = useCallback((force = false) => void findMissing(force).then(setMissing), [])
  useEffect(() => {
    // The visibility event also fires when the page is hidden, and that one is ignored.
    const lookAgain = () => document.visibilityState === 'visible' && look()
    look()
    window.addEventListener('focus', lookAgain)
    document.addEventListener('visibilitychange', lookAgain)
    return () => {
      window.removeEventListener('focus', lookAgain)
      document.removeEventListener('visibilitychange', lookAgain)
    }
  }, [look])

  if (missing.length === 0) return null
  return (
    <details className="group border-line border-b text-muted text-xs">
      <summary className="flex h-8 cursor-pointer list-none items-center gap-2 px-3 hover:text-text">
        <Icon name="warning" size={14} className="text-warning" />
        <span className="min-w-0 flex-1 truncate">
          Nicht erreichbar: {missing.map(({ label }) => label).join(', ')}
        </span>
        <Icon name="expand_more" size={14} className="transition-transform group-open:rotate-180" />
      </summary>
      <div className="flex items-start gap-2 px-3 pb-3">
        <ul className="flex min-w-0 flex-1 flex-col gap-2">
          {missing.map(({ label, reason }) => (
            <li key={label} className="select-text [overflow-wrap:anywhere]">
              <span className="text-text">{label}:</span> {reason}
            </li>
          ))}
        </ul>
        <IconButton icon="refresh" title="Erneut prüfen" size="sm" onClick={() => look(true)} />
      </div>
    </details>
  )
}
