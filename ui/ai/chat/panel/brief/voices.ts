import {
  type CatalogueVoice,
  localVoiceCatalog,
  openaiVoices,
  PROVIDER_LABELS,
  voiceNotice,
} from '@/common/voices'
import type { LocalVoiceProbe } from '@/making/voices'

type OwnVoice = CatalogueVoice & { accent?: string }

export interface VoiceChoice {
  id: string
  name: string
  provider: string
  /** Who it is, for whoever chooses. */
  about: string
  /** Missing when it speaks every language. */
  languages?: readonly string[]
}

export const speaks = ({ languages }: VoiceChoice, language: string) =>
  !languages || languages.includes(language)

/** Whether the voice that was chosen can speak the film in another language, too. */
export const keepsVoice = (chosen: string | null, language: string, voices: readonly VoiceChoice[]) =>
  voices.some((voice) => voice.id === chosen && speaks(voice, language))

const GENDERS: Readonly<Record<string, string>> = { male: 'männlich', female: 'weiblich' }
const joined = (...parts: (string | false | undefined)[]) => parts.filter(Boolean).join(' · ')

const cloudVoice =
  (provider: string) =>
  ({ id = '', name, gender = '', accent }: OwnVoice): VoiceChoice => ({
    id,
    name: name ?? id,
    provider,
    about: joined(GENDERS[gender], accent, voiceNotice(provider)),
  })

interface KnownVoices {
  /** Of the user's account. */
  own: readonly OwnVoice[]
  probe: Pick<LocalVoiceProbe, 'models'> | null
  hasKey(service: string): boolean
}

export const voiceChoices = ({ own, probe, hasKey }: KnownVoices): VoiceChoice[] => [
  ...openaiVoices(hasKey).map(cloudVoice('openai')),
  ...own.map(cloudVoice('elevenlabs')),
  ...localVoiceCatalog(probe).map(({ id, name, provider, gender, languages }) => ({
    id,
    name,
    provider,
    languages,
    about: joined(PROVIDER_LABELS[provider], GENDERS[gender], `spricht ${languages.join(', ')}`),
  })),
]

const gigabytes = (bytes = 0) =>
  Math.max(0.1, Math.round(bytes / 100_000_000) / 10)
    .toFixed(1)
    .replace('.', ',')

/** The local voices that the first film would fetch. */
export const voicesToInstall = (probe: KnownVoices['probe']): string[] =>
  Object.entries(probe?.models ?? {}).flatMap(([provider, state]) =>
    state && !state.ready && state.installable !== false && provider in PROVIDER_LABELS
      ? [`${PROVIDER_LABELS[provider as keyof typeof PROVIDER_LABELS]} (${gigabytes(state.approxBytes)} GB)`]
      : [],
  )
