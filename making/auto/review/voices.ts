import {
  type CastEntity,
  type CastEntry,
  type CatalogueVoice,
  normalizeGender,
  providerOfVoice,
  type VoiceCast,
} from '@/common/voices'

/** What people say of a voice, and the words by which voices are known that are like it. */
const WISHES: readonly { said: RegExp; fits: RegExp; age?: string }[] = [
  { said: /tief|dunk[el]|deep|lower/i, fits: /tief|deep|low|dark|onyx|rau/i, age: 'old' },
  { said: /höher|hoch|hell|higher|bright/i, fits: /hell|high|bright|sanft|light/i, age: 'young' },
  { said: /älter|alt\b|reif|older/i, fits: /alt|old|mature/i, age: 'old' },
  { said: /jünger|jung|kind|younger/i, fits: /jung|young/i, age: 'young' },
]
const GENDERS: readonly (readonly [RegExp, string])[] = [
  [/weiblich|frau|female|woman/i, 'female'],
  [/männlich|\bmann|\bmale|\bman\b/i, 'male'],
]

interface OtherVoice {
  character: CastEntity
  voices: VoiceCast
  /** Those that can speak the film's language now. */
  catalogue: readonly CatalogueVoice[]
  /** What the user wants to be different. */
  note: string
  /** Voices that the character had before. */
  tried: readonly string[]
}

/** Another voice of the same service, as near to the user's words as there is one; null when there is none. */
export function otherVoice({ character, voices, catalogue, note, tried }: OtherVoice): CastEntry | null {
  const current = voices[character.id]
  if (!current) return null
  const gender = GENDERS.find(([said]) => said.test(note))?.[1] ?? character.voice
  const taken = new Set([...Object.values(voices).map(({ voiceId }) => voiceId), ...tried])
  const wishes = WISHES.filter(({ said }) => said.test(note))
  const fitness = ({ name = '', description = '', age }: CatalogueVoice) =>
    wishes.reduce(
      (sum, wish) => sum + (wish.fits.test(`${name} ${description}`) ? 2 : 0) + (wish.age === age ? 1 : 0),
      0,
    )
  const [best] = catalogue
    .filter(
      (voice) =>
        voice.id &&
        !taken.has(voice.id) &&
        providerOfVoice(voice) === current.provider &&
        (!normalizeGender(gender) || normalizeGender(voice.gender) === normalizeGender(gender)),
    )
    .toSorted((a, b) => fitness(b) - fitness(a))
  return best ? { ...current, voiceId: best.id! } : null
}
