import { filterValues } from '@/common/basics'
import { fnv1aHash32 } from '@/common/hash'
import {
  baseLanguage,
  isLocalProvider,
  localVoiceCatalog,
  normalizeGender,
  parseLocalVoiceId,
  providerSpeaks,
  splitVoiceStudioId,
  voiceProviderOrder,
} from './catalogue'
import { LOCAL_VOICE_PROVIDERS } from './tables'
import type { ProviderStates, VoiceProvider } from './types'

export interface CatalogueVoice {
  id?: string
  provider?: string
  gender?: string
  age?: string
  name?: string
  description?: string
  desc?: string
  languages?: readonly string[]
}

export interface CastEntity {
  id: string
  kind?: string
  voice?: string
  voiceAge?: string
  voiceQuality?: string
  descriptor?: string
}

export interface CastEntry {
  voiceId: string
  provider?: string
  speed?: number
  refAudio?: string
  convert?: boolean
  designed?: true
  protagonist?: true
  /** The same voice speaks in another way in each round. */
  retakeRound?: number
}

export type VoiceCast = Record<string, CastEntry>

/** The day for which their end is announced. */
const OPENAI_VOICES_END = '6. Januar 2027'
const areOver = () => new Date() >= new Date(2027, 0, 7)

/** What whoever chooses a voice of this provider has to know before, or why a chosen one is gone. */
export function voiceNotice(provider?: string | null): string {
  if (provider !== 'openai') return ''
  return areOver()
    ? `OpenAI hat seine Stimmen am ${OPENAI_VOICES_END} eingestellt. Wähle eine andere.`
    : `OpenAI stellt seine Stimmen am ${OPENAI_VOICES_END} ein.`
}

export const OPENAI_VOICES: readonly CatalogueVoice[] = [
  { id: 'alloy', name: 'Alloy (Neutral)', gender: 'unknown', provider: 'openai' },
  { id: 'echo', name: 'Echo (Männlich)', gender: 'male', provider: 'openai' },
  { id: 'nova', name: 'Nova (Weiblich)', gender: 'female', provider: 'openai' },
  { id: 'onyx', name: 'Onyx (Tief)', gender: 'male', provider: 'openai' },
  { id: 'shimmer', name: 'Shimmer (Sanft)', gender: 'female', provider: 'openai' },
]

/** Those that somebody can choose today. */
export const openaiVoices = (hasKey: (service: string) => boolean): readonly CatalogueVoice[] =>
  hasKey('openai') && !areOver() ? OPENAI_VOICES : []

/** Two roles on one engine should not sound alike. */
const SPEED_VARIATIONS = [1, 0.88, 1.12, 0.94, 1.06, 0.82, 1.18]

/** The same place in a list for the same text, on every computer. */
const stableHash = (text?: string | null) => fnv1aHash32(text ?? '')

export const providerOfVoice = ({ provider }: CatalogueVoice = {}): VoiceProvider =>
  provider === 'openai' || isLocalProvider(provider) ? provider : 'elevenlabs'

/** The same voice has one key, whichever provider speaks it. */
function voiceKey(id?: string | null): string {
  const { provider, voice } = parseLocalVoiceId(id)
  return provider === 'voicestudio' ? splitVoiceStudioId(voice).voice : voice
}

const speaks = (voice: CatalogueVoice, language: string) =>
  !language ||
  (isLocalProvider(voice.provider) && voice.languages
    ? voice.languages.includes(baseLanguage(language))
    : providerSpeaks(providerOfVoice(voice), language))

const AGES: readonly [RegExp, string][] = [
  [/^young/, 'young'],
  [/^middle|^adult$/, 'adult'],
  [/^(old|senior|elder)/, 'old'],
]
const ageOfVoice = ({ age = '' }: CatalogueVoice) =>
  AGES.find(([pattern]) => pattern.test(age.toLowerCase()))?.[1] ?? ''
const ageOfCharacter = ({ voiceAge = '' }: CastEntity) => {
  const age = voiceAge.toLowerCase()
  return ['young', 'adult', 'old'].includes(age) ? age : ''
}

const wordsOf = (...texts: (string | undefined)[]) =>
  new Set(
    texts
      .join(' ')
      .toLowerCase()
      .split(/[^a-zäöüß]+/)
      .filter((word) => word.length > 2),
  )

function bestFitting(voices: readonly CatalogueVoice[], { voiceQuality }: CastEntity) {
  const wanted = wordsOf(voiceQuality)
  const scores = voices.map(({ description, desc, name }) => {
    const words = wordsOf(description, desc, name)
    return [...wanted].filter((word) => words.has(word)).length
  })
  const best = Math.max(0, ...scores)
  return best > 0 ? voices.filter((_, index) => scores[index] === best) : voices
}

const firstFilled = <T>(...lists: readonly (readonly T[])[]) => lists.find((list) => list.length > 0) ?? []
const pickBy = <T>(list: readonly T[], text: string) => list[stableHash(text) % list.length]

interface CastingRequest {
  storyboard: { entities?: readonly CastEntity[] }
  narrator?: { voiceId?: string; id?: string; provider?: string } | null
  catalogue?: readonly CatalogueVoice[]
  designed?: Readonly<Record<string, CastEntry | undefined>>
  protagonistId?: string | null
  language?: string
  states?: ProviderStates | null
  expressiveOf?: (speaker: string) => boolean
}

/** Where a series remembers the voice of somebody whose usual one can't speak this language. */
const alsoIn = (speaker: string, language: string) => `${speaker}/${baseLanguage(language)}`

/** Gives every role a voice of its own; the same script is always cast the same way. */
export function castVoices(request: CastingRequest): VoiceCast {
  const {
    storyboard,
    narrator,
    catalogue = [],
    designed = {},
    protagonistId,
    language = '',
    states,
  } = request
  const cast: VoiceCast = {}
  const narratorId = narrator?.voiceId || narrator?.id
  if (narratorId) {
    const provider = narrator?.provider || providerOfVoice(catalogue.find(({ id }) => id === narratorId))
    cast.narrator = { voiceId: narratorId, provider }
    if (protagonistId && storyboard.entities?.some(({ id }) => id === protagonistId))
      cast[protagonistId] = { ...cast.narrator, protagonist: true }
  }
  const characters = (storyboard.entities ?? []).filter(({ kind }) => kind === 'character')
  const candidates = catalogue.filter(
    (voice) =>
      voice.id &&
      (!narratorId || voiceKey(voice.id) !== voiceKey(narratorId)) &&
      speaks(voice, language) &&
      states?.[providerOfVoice(voice)]?.ok !== false,
  )
  const ownOf = (id: string) => designed[id] ?? designed[alsoIn(id, language)]
  const reserved = new Set(characters.map(({ id }) => voiceKey(ownOf(id)?.voiceId)))

  /** The voices of each service, the best one first. */
  const poolsFor = (speaker: string) => {
    if (!states) return [candidates]
    const expressive = request.expressiveOf?.(speaker) ?? false
    const order = voiceProviderOrder({
      language: language || undefined,
      expressive,
      states,
      allowInstall: false,
    })
    const pools = order.map((provider) => candidates.filter((voice) => providerOfVoice(voice) === provider))
    return [...pools.filter((pool) => pool.length > 0), candidates]
  }

  for (const character of characters) {
    const { id } = character
    if (cast[id]?.protagonist) continue
    const own = ownOf(id)
    if (own?.voiceId) {
      const { voiceId, provider = 'elevenlabs', speed, refAudio } = own
      cast[id] = { voiceId, provider, designed: true, ...(speed && { speed }), ...(refAudio && { refAudio }) }
      continue
    }
    if (candidates.length === 0) continue
    const pools = poolsFor(id)
    const [gender, age] = [normalizeGender(character.voice), ageOfCharacter(character)]
    const isFree = (voice: CatalogueVoice) => !reserved.has(voiceKey(voice.id))
    const hasGender = (voice: CatalogueVoice) => gender !== '' && normalizeGender(voice.gender) === gender
    const hasAge = (voice: CatalogueVoice) => age !== '' && ageOfVoice(voice) === age
    const isOther = (voice: CatalogueVoice) => gender !== '' && normalizeGender(voice.gender) !== ''
    const free = pools.map((pool) => pool.filter(isFree))
    // A woman speaks with the voice of another one before she gets a man's.
    const choice = firstFilled(
      free[0]!.filter((voice) => hasGender(voice) && hasAge(voice)),
      ...free.map((pool) => pool.filter(hasGender)),
      ...free.map((pool) => pool.filter((voice) => !isOther(voice))),
      ...pools.map((pool) => pool.filter(hasGender)),
      ...free,
      pools[0]!,
    )
    const pick = pickBy(bestFitting(choice, character), `voice::${id}`)!
    reserved.add(voiceKey(pick.id))
    const provider = providerOfVoice(pick)
    const turn = Object.keys(cast).filter((speaker) => speaker !== 'narrator').length
    const speed = SPEED_VARIATIONS[turn % SPEED_VARIATIONS.length]
    cast[id] = { voiceId: pick.id!, provider, ...(isLocalProvider(provider) && { speed }) }
  }
  return cast
}

interface FallbackRequest {
  entity?: CastEntity | null
  catalogue: readonly CatalogueVoice[]
  dead: Iterable<string>
  /** Voices of others. */
  taken?: Iterable<string>
  speakerId?: string
  language?: string
  /** Preferred where another provider has it, too. */
  voiceId?: string
  /** The same one always picks the same voice. */
  seed?: string
}

/** Another voice for a speaker whose provider has given up; always the same one. */
export function fallbackVoice(request: FallbackRequest) {
  const { entity, catalogue, dead, taken = [], speakerId = 'narrator', language = '', voiceId } = request
  const { seed = `fallback::${speakerId}` } = request
  const gone = new Set(dead)
  const pool = catalogue.filter(
    (voice) => voice.id && !gone.has(providerOfVoice(voice)) && speaks(voice, language),
  )
  const gender = normalizeGender(entity?.voice)
  const others = new Set([...taken].map(voiceKey))
  const free = pool.filter((voice) => !others.has(voiceKey(voice.id)))
  const hasGender = (voice: CatalogueVoice) => gender !== '' && normalizeGender(voice.gender) === gender
  const fitting = firstFilled(
    free.filter((voice) => voiceId && voiceKey(voice.id) === voiceKey(voiceId)),
    free.filter(hasGender),
    pool.filter(hasGender),
    free,
    pool,
  )
  const pick = fitting.length > 0 ? pickBy(fitting, seed) : undefined
  return pick && { voiceId: pick.id!, provider: providerOfVoice(pick) }
}

interface RecastRequest extends Pick<FallbackRequest, 'entity' | 'catalogue' | 'language'> {
  speaker: string
  voices: VoiceCast
  avoidProvider?: string | null
}

/** A new voice for one speaker: the same one elsewhere, if any. */
export function recastVoice(request: RecastRequest): CastEntry | undefined {
  const { speaker, voices, avoidProvider, ...others } = request
  const { [speaker]: current, ...cast } = voices
  const voice = fallbackVoice({
    ...others,
    seed: `voice::${speaker}::recast`,
    dead: avoidProvider ? [avoidProvider] : [],
    taken: Object.values(cast).map(({ voiceId }) => voiceId),
    voiceId: current?.voiceId,
  })
  return (
    voice && {
      ...voice,
      ...(isLocalProvider(voice.provider) && current?.speed && { speed: current.speed }),
      ...(voice.provider === 'chatterbox' && current?.refAudio && { refAudio: current.refAudio }),
    }
  )
}

const LOCAL_VOICES = localVoiceCatalog({
  models: Object.fromEntries(LOCAL_VOICE_PROVIDERS.map((provider) => [provider, { ready: true }])),
})

export const canSpeak = ({ voiceId, provider }: CastEntry, language: string): boolean =>
  speaks(LOCAL_VOICES.find(({ id }) => id === voiceId) ?? { provider }, language)

interface Usable {
  language: string
  allowed?: (provider: string) => boolean
  dead?: ReadonlySet<string>
  states?: ProviderStates | null
}

export const keepUsableVoices = (
  cast: VoiceCast,
  { language, allowed = () => true, dead = new Set(), states }: Usable,
): VoiceCast =>
  filterValues(cast, (voice) => {
    const { voiceId, provider = 'elevenlabs' } = voice
    const isThere = allowed(provider) && !dead.has(provider) && states?.[provider]?.ok !== false
    return Boolean(voiceId) && isThere && canSpeak(voice, language)
  })

/** What a series remembers of its voices, with those of this film; one for each language where nobody speaks both. */
export function mergeDesignedVoices(
  stored: VoiceCast | null | undefined,
  cast: VoiceCast,
  language: string,
): VoiceCast {
  const merged = { ...stored }
  for (const [speaker, { voiceId, provider, speed, refAudio, protagonist }] of Object.entries(cast)) {
    const known = merged[speaker]
    if (speaker === 'narrator' || !voiceId || protagonist) continue
    merged[known && !canSpeak(known, language) ? alsoIn(speaker, language) : speaker] = {
      voiceId,
      provider,
      ...(speed && { speed }),
      ...(refAudio && { refAudio }),
    }
  }
  return merged
}

const AGE_WORDS: Record<string, string> = { young: 'young, under thirty', old: 'old, sixty or more' }
const GENDER_WORDS = { m: 'male', f: 'female', '': 'neutral' }

export function voiceDesignPrompt(character: CastEntity, { language = 'German', world = '' } = {}): string {
  const who = (character.descriptor ?? '').split(/[.;]/)[0]!.trim()
  return [
    `A ${GENDER_WORDS[normalizeGender(character.voice)]} voice`,
    AGE_WORDS[ageOfCharacter(character)] ?? 'adult, thirty to fifty',
    character.voiceQuality,
    who && `the voice of ${who}`,
    world,
    `speaks ${language} as a native, acting a scene: natural, expressive, never a narrator or an announcer`,
  ]
    .filter(Boolean)
    .join('; ')
    .replaceAll(/\s+/g, ' ')
    .slice(0, 900)
}
