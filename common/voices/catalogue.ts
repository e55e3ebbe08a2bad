/*
 * Builds one list of voices from the tables and ranks voices and providers by language, gender and
 * purpose. Language tags, gender words and ids are first cut to one short form, because the tables
 * are compared by exact match. What gets listed depends on the probe or the provider states that
 * the caller hands in; nothing is kept between calls. The texts for the user are in German and
 * come from the same states.
 */
import {
  KOKORO_VOICES,
  LOCAL_VOICE_PROVIDERS,
  PIPER_VOICES,
  PROVIDER_LABELS,
  PROVIDER_LANGUAGES,
  type StudioVoice,
  VOICE_STUDIO_VOICES,
} from './tables'
import type { LocalProvider, LocalVoiceEntry, ProviderState, ProviderStates, VoiceProvider } from './types'

/** "de" for de_DE; English where nothing is said. */
export const baseLanguage = (tag?: unknown): string =>
  String(tag || 'en')
    .trim()
    .toLowerCase()
    .replace('_', '-')
    .split('-')[0] || 'en'

export const isLocalProvider = (id: unknown): id is LocalProvider =>
  LOCAL_VOICE_PROVIDERS.includes(id as LocalProvider)

/**
 * A cloud service passes for each language, since the tables hold languages for local providers
 * alone. A missing language counts as English.
 */
export const providerSpeaks = (provider: string, language?: string): boolean =>
  !isLocalProvider(provider) || PROVIDER_LANGUAGES[provider].includes(baseLanguage(language))

/**
 * The first letter decides, so "female", "Frau", "woman" and "weiblich" all give "f". Anything
 * else than f, w or m gives an empty string, which callers take as no wish.
 */
export function normalizeGender(word?: unknown): 'f' | 'm' | '' {
  const first = String(word ?? '')
    .trim()
    .toLowerCase()[0]
  if (first === 'f' || first === 'w') return 'f'
  return first === 'm' ? 'm' : ''
}

export function voiceDisplayName({ voice }: { voice: string }): string {
  const known = KOKORO_VOICES.find(({ id }) => id === voice)
  if (known) return known.name
  // For voices outside the Kokoro table: "Uncle_Fu" becomes "Uncle Fu".
  const name = voice.replace(/^[a-z]{2}_/, '').replaceAll('_', ' ')
  return name.charAt(0).toUpperCase() + name.slice(1)
}

/** Splits a local voice's id; an id of a cloud service stays whole. */
export function parseLocalVoiceId(id?: string | null): { provider: LocalProvider | null; voice: string } {
  const text = id ?? ''
  const colon = text.indexOf(':')
  // Without a colon the index is -1, and a plain slice(0, -1) would drop the last letter, so that
  // "pipers" would pass for "piper".
  const provider = text.slice(0, Math.max(0, colon))
  // The first colon alone divides, so "voicestudio:qwen:Ryan" keeps "qwen:Ryan" as its voice.
  return isLocalProvider(provider)
    ? { provider, voice: text.slice(colon + 1) }
    : { provider: null, voice: text }
}

/**
 * Takes ids with or without the provider's prefix: "voicestudio:qwen:Ryan" and "qwen:Ryan" both
 * give the engine "qwen" and the voice "Ryan".
 */
export function splitVoiceStudioId(id: string): { engine: string; voice: string } {
  const text = id.replace(/^voicestudio:/, '')
  const colon = text.indexOf(':')
  return colon < 0
    ? { engine: '', voice: text }
    : { engine: text.slice(0, colon), voice: text.slice(colon + 1) }
}

/** The first choices first. */
export function voiceStudioVoicesFor(language?: string, gender = ''): StudioVoice[] {
  const spoken = VOICE_STUDIO_VOICES.filter(({ languages }) => languages.includes(baseLanguage(language)))
  // Without a gender no row matches, and the next line falls back to all voices of the language.
  // An unknown language leaves the list empty.
  const wanted = spoken.filter((row) => row.gender === normalizeGender(gender))
  return (wanted.length > 0 ? wanted : spoken).toSorted((a, b) => Number(b.default) - Number(a.default))
}

export interface VoiceProbe {
  models?: Record<string, { ready?: boolean } | undefined>
}

/**
 * Lists the voices of providers that the probe reports as ready; without a probe the list is
 * empty.
 */
export function localVoiceCatalog(probe?: VoiceProbe | null): LocalVoiceEntry[] {
  const isReady = (provider: LocalProvider) => Boolean(probe?.models?.[provider]?.ready)
  const studio = VOICE_STUDIO_VOICES.map(
    (row): LocalVoiceEntry => ({
      id: row.id,
      provider: 'voicestudio',
      voice: `${row.engine}:${row.voice}`,
      name: `${voiceDisplayName(row)} (Zozid Arevid)`,
      gender: row.gender === 'm' ? 'male' : 'female',
      age: 'adult',
      languages: row.languages,
    }),
  )
  // One Kokoro voice can give two neighbouring entries, its own and a Chatterbox clone. The
  // provider in front keeps their ids apart, and cloneOf names the source voice.
  const both = KOKORO_VOICES.flatMap(({ id, name, ...traits }): LocalVoiceEntry[] => {
    const entry = (provider: 'kokoro' | 'chatterbox', note: string) => ({
      id: `${provider}:${id}`,
      provider,
      voice: id,
      name: `${name} (${note})`,
      ...traits,
      languages: PROVIDER_LANGUAGES[provider],
    })
    return [
      ...(isReady('kokoro') ? [entry('kokoro', 'lokal')] : []),
      ...(isReady('chatterbox') ? [{ ...entry('chatterbox', 'lokal, ausdrucksstark'), cloneOf: id }] : []),
    ]
  })
  const small = PIPER_VOICES.map(
    ({ id, name, gender, age, language }): LocalVoiceEntry => ({
      id: `piper:${id}`,
      provider: 'piper',
      voice: id,
      name: `${name} (lokal, einfach)`,
      gender,
      age,
      languages: [language],
    }),
  )
  return [...(isReady('voicestudio') ? studio : []), ...both, ...(isReady('piper') ? small : [])]
}

interface OrderOptions {
  language?: string
  expressive?: boolean
  states?: ProviderStates
  allowInstall?: boolean
}

/** The providers that can speak, the best for the purpose first. */
export function voiceProviderOrder(options: OrderOptions = {}): VoiceProvider[] {
  const { language = 'en', expressive = false, states = {}, allowInstall = true } = options
  const middle: VoiceProvider[] = expressive ? ['chatterbox', 'kokoro'] : ['kokoro', 'chatterbox']
  const order: VoiceProvider[] = ['elevenlabs', 'voicestudio', ...middle, 'openai', 'piper']
  return order.filter((provider) => {
    const state = states[provider]
    // Installing can help a local provider alone; a cloud service has to be ok already. A provider
    // without a state is left out.
    const canInstall = allowInstall && isLocalProvider(provider) && state?.installable
    return Boolean(state && providerSpeaks(provider, language) && (state.ok || canInstall))
  })
}

interface ToldLine {
  speaker?: string | null
  tone?: string | null
  delivery?: readonly unknown[] | string | null
}

/** Whether a speaker acts, and does not only read. */
export function needsExpressiveVoice(
  speaker?: string | null,
  {
    lines = [],
    form,
    dialogue = false,
  }: { lines?: readonly ToldLine[]; form?: { speaker?: string } | null; dialogue?: boolean } = {},
): boolean {
  if (dialogue || form?.speaker === 'protagonist') return true
  // A line without a speaker belongs to the narrator, and so does a call without one.
  const own = lines.filter((line) => (line.speaker || 'narrator') === (speaker || 'narrator'))
  // A named character with at least one line acts, even if no tone is given; the narrator needs a
  // tone or a delivery.
  if (speaker && speaker !== 'narrator' && own.length > 0) return true
  return own.some(({ tone, delivery }) => Boolean(tone) || Boolean(delivery?.length))
}

export const providerLabel = (provider: string): string =>
  PROVIDER_LABELS[provider as VoiceProvider] ?? provider

export function formatGigabytes(bytes = 0): string {
  // Counts in tenths of a gigabyte, at least one: 3,100,000,000 bytes give 31 and then "3,1 GB",
  // and 0 bytes give "0,1 GB".
  const tenths = Math.max(1, Math.round(bytes / 1e8))
  return `${String(tenths / 10).replace('.', ',')} GB`
}

/** How far a free voice is; nothing when it works. */
export function providerStateNote(provider: string, state?: ProviderState | null): string {
  const label = providerLabel(provider)
  if (!state) return `${label}: nicht verfügbar.`
  if (state.ok) return ''
  return state.installable
    ? `${label}: noch nicht eingerichtet (lädt etwa ${formatGigabytes(state.approxBytes)}).`
    : `${label}: ${state.reason || 'nicht verfügbar'}`
}

export const installNotice = (provider: string, state?: ProviderState | null) =>
  `${providerLabel(provider)} wird eingerichtet — etwa ${formatGigabytes(state?.approxBytes)} werden geladen. Das passiert nur einmal.`
