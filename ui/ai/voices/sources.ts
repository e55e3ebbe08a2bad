import { isLocalProvider, type ProviderState, providerLabel, providerStateNote } from '@/common/voices'
import type { TtsService } from './types'

export const VOICE_SOURCES = ['auto', 'elevenlabs', 'free'] as const
export type VoiceSource = (typeof VOICE_SOURCES)[number]

const NO_KEY =
  '„Stimmen: ElevenLabs“ ist gewählt, aber es ist kein ElevenLabs-API-Key eingetragen. Bitte den Key in den Einstellungen eintragen oder „Kostenlos (lokal)“ wählen.'

const HOSTS_HIJACK_HINT =
  "api.openai.com zeigt in /etc/hosts auf 127.0.0.1 — den Block entfernen: sudo sed -i '/>>> de-zivove OpenAI hijack/,/<<< de-zivove OpenAI hijack/d' /etc/hosts"

export const providerAllowed = (provider: string | null | undefined, source?: string | null): boolean =>
  !(provider && !isLocalProvider(provider) && source === 'free')

/** The service with only those voices that the user wants. */
export function restrictTts(
  service: TtsService,
  source: string = 'auto',
  { hasKey = () => true }: { hasKey?: (service: string) => boolean } = {},
): TtsService {
  if (!service || !source || source === 'auto') return service
  if (source === 'elevenlabs') {
    if (!hasKey('elevenlabs')) throw new Error(NO_KEY)
    return { ...service, provider: 'elevenlabs' }
  }
  return {
    ...service,
    provider: isLocalProvider(service.provider) ? service.provider : 'kokoro',
    async preflight(script) {
      const states = Object.entries(await service.preflight(script))
      return Object.fromEntries(states.filter(([provider]) => isLocalProvider(provider)))
    },
    speak(text, options = {}) {
      if (isLocalProvider(options.provider)) return service.speak(text, options)
      const { voiceId: _, ...others } = options
      return service.speak(text, { ...others, provider: 'kokoro' })
    },
    speakWithTimestamps: null,
    soundEffect: null,
  }
}

/** Why a provider can't speak, in a sentence; empty when it can. */
export function describeProviderState(provider: string, state?: ProviderState | null): string {
  const label = providerLabel(provider)
  if (!state) return `${label}: kein API-Key.`
  if (state.ok) return ''
  if (isLocalProvider(provider)) return providerStateNote(provider, state)
  const reason = state.reason || 'nicht verfügbar'
  const isHijacked = state.faultCode === 'unreachable' && /127\.0\.0\.1|ECONNREFUSED/.test(reason)
  return `${label}: ${reason}${isHijacked ? ` — ${HOSTS_HIJACK_HINT}` : ''}`
}
