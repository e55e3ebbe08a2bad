import { sum } from '@/common/basics'
import {
  type CastEntity,
  type CastEntry,
  type CatalogueVoice,
  isLocalProvider,
  normalizeGender,
  providerOfVoice,
  type VoiceCast,
} from '@/common/voices'
import type { VoiceWish } from './voiceWish'

/** Words by which voices are known. */
const FITS: Readonly<Record<string, { words: RegExp; age: string }>> = {
  low: { words: /tief|deep|low|dark|onyx|rau/i, age: 'old' },
  high: { words: /hell|high|bright|sanft|light/i, age: 'young' },
  old: { words: /alt|old|mature/i, age: 'old' },
  young: { words: /jung|young/i, age: 'young' },
}
const PACE = { slow: 0.88, fast: 1.12 }

interface OtherVoice {
  character: CastEntity
  voices: VoiceCast
  /** Those that can speak the film's language now. */
  catalogue: readonly CatalogueVoice[]
  wish?: VoiceWish
  /** Voices that the character had before. */
  tried: readonly string[]
}

/** Another voice, as near to what the user wants as there is one; null when there is none. */
export function otherVoice({ character, voices, catalogue, wish, tried }: OtherVoice): CastEntry | null {
  const current = voices[character.id]
  if (!current) return null
  const { gender, pitch, age, pace } = wish ?? {}
  if (pace && !gender && !pitch && !age && isLocalProvider(current.provider))
    return { ...current, speed: (current.speed ?? 1) * PACE[pace] }
  const wanted = normalizeGender(gender ?? character.voice)
  const taken = new Set([...Object.values(voices).map(({ voiceId }) => voiceId), ...tried])
  const fits = [pitch, age].flatMap((trait) => FITS[trait ?? ''] ?? [])
  const fitness = ({ name = '', description = '', age: years }: CatalogueVoice) =>
    sum(fits.map((fit) => (fit.words.test(`${name} ${description}`) ? 2 : 0) + (fit.age === years ? 1 : 0)))
  // Another service only where this one has none left, and never one that costs more.
  const distance = (voice: CatalogueVoice) => {
    const provider = providerOfVoice(voice)
    return provider === current.provider ? 0 : isLocalProvider(provider) ? 1 : 2
  }
  const [best] = catalogue
    .filter((voice) => voice.id && !taken.has(voice.id) && distance(voice) < 2)
    .filter((voice) => !wanted || normalizeGender(voice.gender) === wanted)
    .toSorted((a, b) => distance(a) - distance(b) || fitness(b) - fitness(a))
  return best ? { ...current, voiceId: best.id!, provider: providerOfVoice(best) } : null
}
