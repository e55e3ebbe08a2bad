/*
 * Puts a provider's state into one German text for the user: a missing state reads as a missing
 * key, local providers get their own note, and the others their reason.
 */
import { isLocalProvider, type ProviderState, providerLabel, providerStateNote } from '@/common/voices'

const HOSTS_HIJACK_HINT =
  "api.openai.com zeigt in /etc/hosts auf 127.0.0.1 — den Block entfernen: sudo sed -i '/>>> de-zivove OpenAI hijack/,/<<< de-zivove OpenAI hijack/d' /etc/hosts"

/** Why a provider can't speak, and what helps; nothing when it can. */
export function describeProviderState(provider: string, state?: ProviderState | null): string {
  const label = providerLabel(provider)
  if (!state) return `${label}: kein API-Key.`
  if (state.ok) return ''
  if (isLocalProvider(provider)) return providerStateNote(provider, state)
  const { reason = 'nicht verfügbar', faultCode } = state
  // The fault code has to fit as well as the text, so a quota or key fault never brings up the
  // hosts hint.
  const isDiverted = faultCode === 'unreachable' && /127\.0\.0\.1|ECONNREFUSED/.test(reason)
  return [`${label}: ${reason}`, isDiverted && HOSTS_HIJACK_HINT].filter(Boolean).join(' — ')
}
