/*
 * Holds the fixed data about voices, providers and languages that the catalogue is built from.
 * Small builders read names, genders, accents and languages out of the ids, so an id's spelling is
 * data and must keep its pattern. The order of the rows counts too, for it decides which voice is
 * offered first.
 */
import type { LocalProvider, VoiceProvider } from './types'

export const LOCAL_VOICE_PROVIDERS = ['voicestudio', 'kokoro', 'chatterbox', 'piper'] as const

export const PROVIDER_LABELS: Record<VoiceProvider, string> = {
  elevenlabs: 'ElevenLabs',
  openai: 'OpenAI',
  voicestudio: 'Zozid Arevid',
  kokoro: 'Kokoro (lokal)',
  chatterbox: 'Chatterbox (lokal)',
  piper: 'Piper (lokal)',
}

export interface StudioVoice {
  id: string
  engine: string
  voice: string
  gender: 'f' | 'm'
  languages: string[]
  /**
   * True for the first name of each studio() call; such voices are sorted to the front.
   */
  default: boolean
}

/**
 * The names are parted by single spaces, so a name with a space is written with an underscore, as
 * in "Uncle_Fu".
 */
const studio = (engine: string, language: string, gender: 'f' | 'm', names: string): StudioVoice[] =>
  names.split(' ').map((voice, index) => ({
    id: `voicestudio:${engine}:${voice}`,
    engine,
    voice,
    gender,
    languages: [language],
    default: index === 0,
  }))

export const VOICE_STUDIO_VOICES: readonly StudioVoice[] = [
  ...studio('kokoro', 'en', 'f', 'af_heart af_bella bf_emma'),
  ...studio('kokoro', 'en', 'm', 'am_michael am_fenrir bm_george'),
  ...studio('qwen', 'de', 'f', 'Serena Vivian Sohee'),
  ...studio('qwen', 'de', 'm', 'Ryan Aiden Uncle_Fu'),
]

type Gender = 'female' | 'male'
type Age = 'young' | 'adult' | 'old'

/**
 * The id's first letter gives the accent and the second the gender: "bf_emma" becomes Emma,
 * female, "gb".
 */
const kokoro = (id: string, grade: string, age: Age = 'adult') => {
  const name = id.slice(3)
  return {
    id,
    name: name[0]!.toUpperCase() + name.slice(1),
    gender: (id[1] === 'f' ? 'female' : 'male') as Gender,
    accent: id[0] === 'a' ? 'us' : 'gb',
    grade,
    age,
  }
}

/** One engine's voices; another clones them from a sample. */
export const KOKORO_VOICES = [
  kokoro('af_heart', 'A'),
  kokoro('af_bella', 'A'),
  kokoro('af_nicole', 'B'),
  kokoro('af_aoede', 'B', 'young'),
  kokoro('af_kore', 'B'),
  kokoro('af_sarah', 'B'),
  kokoro('af_sky', 'C', 'young'),
  kokoro('am_michael', 'B'),
  kokoro('am_fenrir', 'B'),
  kokoro('am_puck', 'B', 'young'),
  kokoro('am_echo', 'C'),
  kokoro('am_onyx', 'C', 'old'),
  kokoro('bf_emma', 'B'),
  kokoro('bf_isabella', 'B'),
  kokoro('bm_george', 'B', 'old'),
  kokoro('bm_fable', 'B'),
  kokoro('bm_lewis', 'C'),
]

/**
 * "de_DE-thorsten-high" gives the name "Thorsten" and the language "de"; the gender isn't in the
 * id and has to be passed.
 */
const piper = (id: string, gender: Gender, age: Age = 'adult') => {
  const name = id.split('-')[1]!
  return { id, name: name[0]!.toUpperCase() + name.slice(1), gender, language: id.slice(0, 2), age }
}

export const PIPER_VOICES = [
  piper('de_DE-thorsten-high', 'male'),
  piper('de_DE-kerstin-low', 'female'),
  piper('en_US-ryan-high', 'male'),
  piper('en_US-lessac-high', 'female'),
  piper('en_US-amy-medium', 'female', 'young'),
  piper('en_GB-alan-medium', 'male'),
]

const CLONED = 'ar da de el en es fi fr he hi it ja ko ms nl no pl pt ru sv sw tr zh'

/**
 * Codes are written as baseLanguage returns them, in lower case and without a region; "de-DE" here
 * would never match.
 */
export const PROVIDER_LANGUAGES: Record<LocalProvider, readonly string[]> = {
  voicestudio: ['en', 'de'],
  kokoro: 'en es fr hi it pt ja zh'.split(' '),
  chatterbox: CLONED.split(' '),
  piper: ['de', 'en'],
}
