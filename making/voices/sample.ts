import { toLocalMediaUrl } from '@/common/media'
import { getLanguage } from '@/common/speech'
import { baseLanguage } from '@/common/voices'
import * as ElevenLabs from './elevenlabsStudio'
import { getSample } from './localVoices'
import { speak } from './voiceStudio'

export interface SampledVoice {
  provider: string
  /** As its provider calls it. */
  voice?: string
  voiceId?: string
}

/** Where a voice can be heard; null for one without a sample. A `blob:` address is the caller's to release. */
export async function voiceSample(
  { provider, voice = '', voiceId = '' }: SampledVoice,
  language = 'de',
): Promise<string | null> {
  if (provider === 'elevenlabs') return ElevenLabs.getVoicePreview(voiceId)
  if (provider === 'voicestudio') {
    const [engine = '', name = ''] = voice.split(/:(.*)/)
    return URL.createObjectURL(
      await speak(getLanguage(baseLanguage(language)).sample, { engine, voice: name, language }),
    )
  }
  const path = await getSample(voice)
  return path && (toLocalMediaUrl(path) ?? null)
}
