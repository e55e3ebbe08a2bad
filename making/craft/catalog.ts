import { FONT_CATALOG } from '@/common/text'
import { type CatalogueVoice, canSpeak, localVoiceCatalog } from '@/common/voices'
import { LocalVoiceClient, VoiceStudioClient } from '@/making/voices'

export interface CraftFont {
  id: string
  name: string
  /** With what stands in for it. */
  family: string
  group: string
}

export interface CraftVoice {
  id: string
  name: string
  provider: string
  /** As its provider calls it. */
  voice: string
  gender: string
  languages: readonly string[]
  accent: string
}

export interface CraftCatalog {
  fonts: readonly CraftFont[]
  voices: readonly CraftVoice[]
}

const GROUPS: Readonly<Record<string, string>> = { sansSerif: 'sans-serif' }

export const craftFonts = (): CraftFont[] =>
  Object.entries(FONT_CATALOG).flatMap(([group, fonts]) =>
    fonts.map(({ id, name, family }) => ({ id, name, family, group: GROUPS[group] ?? group })),
  )

type Known = CatalogueVoice & { voice?: string; accent?: string }

const described = ({ id = '', name, provider, voice, gender, languages, accent }: Known): CraftVoice => ({
  id,
  name: name || id,
  provider: provider || 'openai',
  voice: voice || id,
  gender: gender ?? '',
  languages: languages ?? [],
  accent: accent ?? '',
})

/** Those of services, then those of this computer, as far as they speak the language. */
export async function craftVoices(known: readonly CatalogueVoice[], language: string): Promise<CraftVoice[]> {
  const [probe, studio] = await Promise.all([LocalVoiceClient.probe(), VoiceStudioClient.health()])
  const local = localVoiceCatalog({ models: { ...probe.models, voicestudio: { ready: studio.ok } } })
  const voices = new Map<string, CraftVoice>()
  for (const voice of [...known, ...local].map(described))
    if (voice.id && !voices.has(voice.id) && canSpeak({ ...voice, voiceId: voice.id }, language))
      voices.set(voice.id, voice)
  return [...voices.values()]
}
