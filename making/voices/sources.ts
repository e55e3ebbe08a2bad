/*
 * Narrows a speech service to the source the user chose. "auto" or an empty source hands back the
 * same service, "elevenlabs" changes its default provider once the key is there, and any other
 * value leaves only local voices in both preflight and speak.
 */
import { isLocalProvider } from '@/common/voices'
import type { TtsService } from './types'

const NO_KEY =
  '„Stimmen: ElevenLabs“ ist gewählt, aber es ist kein ElevenLabs-API-Key eingetragen. Bitte den Key in den Einstellungen eintragen oder „Kostenlos (lokal)“ wählen.'

/** Why the voices that the user wants can't speak at all; null when they can. */
export const voiceSourceFault = (source: string, hasKey: (service: string) => boolean): string | null =>
  source === 'elevenlabs' && !hasKey('elevenlabs') ? NO_KEY : null

/** The service with only those voices that the user wants. */
export function restrictTts(
  service: TtsService,
  source: string = 'auto',
  { hasKey = () => true }: { hasKey?: (service: string) => boolean } = {},
): TtsService {
  if (!service || !source || source === 'auto') return service
  const fault = voiceSourceFault(source, hasKey)
  if (fault) throw new Error(fault)
  if (source === 'elevenlabs') return { ...service, provider: 'elevenlabs' }
  // A copy with some members replaced; the service passed in stays as it was for others who hold
  // it.
  return {
    ...service,
    provider: isLocalProvider(service.provider) ? service.provider : 'kokoro',
    async preflight(script) {
      const states = Object.entries(await service.preflight(script))
      return Object.fromEntries(states.filter(([provider]) => isLocalProvider(provider)))
    },
    speak(text, options = {}) {
      if (isLocalProvider(options.provider)) return service.speak(text, options)
      // A voice id belongs to the provider it was picked for, so it's dropped when the line moves
      // to kokoro.
      const { voiceId: _, ...others } = options
      return service.speak(text, { ...others, provider: 'kokoro' })
    },
    speakWithTimestamps: null,
    soundEffect: null,
  }
}
