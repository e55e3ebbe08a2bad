import { toLocalMediaUrl } from '@/common/media'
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

const SENTENCES: Readonly<Record<string, string>> = {
  de: 'So klingt diese Stimme in deinem Video.',
  en: 'This is how this voice sounds in your video.',
  fr: 'Voilà comment cette voix sonne dans ta vidéo.',
  es: 'Así suena esta voz en tu vídeo.',
  it: 'Ecco come suona questa voce nel tuo video.',
  pt: 'É assim que esta voz soa no teu vídeo.',
  nl: 'Zo klinkt deze stem in je video.',
  pl: 'Tak brzmi ten głos w twoim filmie.',
  tr: 'Bu ses videonda böyle duyulur.',
}

const sentenceIn = (language: string) => SENTENCES[baseLanguage(language)] ?? SENTENCES.en!

/** Where a voice can be heard; null for one without a sample. A `blob:` address is the caller's to release. */
export async function voiceSample(
  { provider, voice = '', voiceId = '' }: SampledVoice,
  language = 'de',
): Promise<string | null> {
  if (provider === 'elevenlabs') return ElevenLabs.getVoicePreview(voiceId)
  if (provider === 'voicestudio') {
    const [engine = '', name = ''] = voice.split(/:(.*)/)
    return URL.createObjectURL(await speak(sentenceIn(language), { engine, voice: name, language }))
  }
  const path = await getSample(voice)
  return path && (toLocalMediaUrl(path) ?? null)
}
