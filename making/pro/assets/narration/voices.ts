import {
  baseLanguage,
  type CatalogueVoice,
  localVoiceCatalog,
  normalizeGender,
  OPENAI_VOICES,
  type ProviderStates,
  pickRotatingVoice,
  providerOfVoice,
  providerSpeaks,
  VOICE_STUDIO_VOICES,
  type VoiceProvider,
  voiceFromPrompt,
  voiceProviderOrder,
} from '@/common/voices'

type Gender = 'f' | 'm' | ''

const STUDIO = 'voicestudio'

interface VoiceWish {
  language: string
  gender: Gender
  /** May name a voice. */
  prompt: string
  /** A series keeps its voice. */
  seriesKey: string | null
  storage?: Pick<Storage, 'getItem' | 'setItem'>
  /** The user's own choice. */
  voiceId: string | null
}

export interface NarratorVoice {
  provider: typeof STUDIO
  voiceId: string
  gender: Exclude<Gender, ''>
}

/** Who is to speak, if the best free voices can; null when they don't know the language. */
export function pickNarrationVoice({ voiceId, prompt, ...wish }: VoiceWish): NarratorVoice | null {
  const asked = voiceFromPrompt(prompt)
  const wished = VOICE_STUDIO_VOICES.find(({ id }) => id === voiceId) ?? asked.row
  const row = wished ?? pickRotatingVoice({ ...wish, gender: asked.gender || wish.gender })
  if (!row) return null
  return {
    provider: STUDIO,
    voiceId: row.id,
    gender: row.gender === 'm' ? 'm' : 'f',
  }
}

export interface SpeakingVoice {
  provider: VoiceProvider
  /** The service knows one itself without it. */
  voiceId?: string
}

interface Around {
  states: ProviderStates
  language: string
  gender: Gender
  elevenVoices: readonly CatalogueVoice[]
}

/** Who speaks when others can't: the best provider that is left, with a voice that fits. */
export function fallbackChain({ states, language, gender, elevenVoices }: Around) {
  const isReady = (provider: string) => Boolean(states[provider]?.ok)
  const order = new Set<VoiceProvider>([
    STUDIO,
    ...voiceProviderOrder({ language, states, allowInstall: false }),
  ])
  const models = Object.fromEntries(
    Object.keys(states).map((provider) => [provider, { ready: isReady(provider) }]),
  )
  const catalogue: CatalogueVoice[] = [
    ...localVoiceCatalog({ models }),
    ...(isReady('openai') ? OPENAI_VOICES : []),
    ...(isReady('elevenlabs') ? elevenVoices : []),
  ]
  const speaks = (provider: string, { languages }: CatalogueVoice) =>
    languages ? languages.includes(baseLanguage(language)) : providerSpeaks(provider, language)

  return (dead: ReadonlySet<string>): SpeakingVoice | null => {
    for (const provider of order) {
      if (dead.has(provider) || !isReady(provider)) continue
      const voices = catalogue.filter((one) => providerOfVoice(one) === provider && speaks(provider, one))
      const fitting = gender && voices.find((one) => normalizeGender(one.gender) === gender)
      const voiceId = (fitting || voices[0])?.id
      if (voiceId || provider === 'elevenlabs') return { provider, ...(voiceId && { voiceId }) }
    }
    return null
  }
}
