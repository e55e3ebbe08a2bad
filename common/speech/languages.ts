/** Languages in which scripts are written and spoken; `rate` is spoken characters per second, `sample` lets a voice be heard. */
export const SCRIPT_LANGUAGES = [
  {
    id: 'de',
    label: 'Deutsch',
    name: 'German',
    rate: 13,
    episode: 'Folge',
    sample: 'So klingt diese Stimme in deinem Video.',
  },
  {
    id: 'en',
    label: 'English',
    name: 'English',
    rate: 17,
    episode: 'Episode',
    sample: 'This is how this voice sounds in your video.',
  },
  {
    id: 'es',
    label: 'Español',
    name: 'Spanish',
    rate: 13.5,
    episode: 'Episodio',
    sample: 'Así suena esta voz en tu vídeo.',
  },
  {
    id: 'fr',
    label: 'Français',
    name: 'French',
    rate: 13.5,
    episode: 'Épisode',
    sample: 'Voilà comment cette voix sonne dans ta vidéo.',
  },
  {
    id: 'it',
    label: 'Italiano',
    name: 'Italian',
    rate: 13,
    episode: 'Episodio',
    sample: 'Ecco come suona questa voce nel tuo video.',
  },
  {
    id: 'pt',
    label: 'Português',
    name: 'Portuguese',
    rate: 13.5,
    episode: 'Episódio',
    sample: 'É assim que esta voz soa no teu vídeo.',
  },
  {
    id: 'nl',
    label: 'Nederlands',
    name: 'Dutch',
    rate: 13.5,
    episode: 'Aflevering',
    sample: 'Zo klinkt deze stem in je video.',
  },
  {
    id: 'pl',
    label: 'Polski',
    name: 'Polish',
    rate: 13,
    episode: 'Odcinek',
    sample: 'Tak brzmi ten głos w twoim filmie.',
  },
  {
    id: 'tr',
    label: 'Türkçe',
    name: 'Turkish',
    rate: 13,
    episode: 'Bölüm',
    sample: 'Bu ses videonda böyle duyulur.',
  },
] as const

type ScriptLanguage = (typeof SCRIPT_LANGUAGES)[number]

export const DEFAULT_SCRIPT_LANGUAGE = 'de'

export const CHARS_PER_SECOND: Readonly<Record<string, number>> = Object.fromEntries(
  SCRIPT_LANGUAGES.map(({ id, rate }) => [id, rate]),
)

export const getLanguage = (id?: string | null): ScriptLanguage =>
  SCRIPT_LANGUAGES.find((language) => language.id === id?.toLowerCase()) ?? SCRIPT_LANGUAGES[0]

/** Whether films can be told in this language. */
export const isScriptLanguage = (id?: string | null): boolean => SCRIPT_LANGUAGES.some((row) => row.id === id)

/** What a language is called in English, for questions to a model. */
export const languageName = (id?: string | null): string => getLanguage(id).name

/** What people call a language; a code that nobody knows stays as it is. */
export const germanName = (id: string): string => new Intl.DisplayNames('de', { type: 'language' }).of(id)!
