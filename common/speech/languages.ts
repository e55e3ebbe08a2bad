/** Languages in which scripts are written and spoken; `rate` is spoken characters per second. */
export const SCRIPT_LANGUAGES = [
  { id: 'de', label: 'Deutsch', name: 'German', rate: 13 },
  { id: 'en', label: 'English', name: 'English', rate: 17 },
  { id: 'es', label: 'Español', name: 'Spanish', rate: 13.5 },
  { id: 'fr', label: 'Français', name: 'French', rate: 13.5 },
  { id: 'it', label: 'Italiano', name: 'Italian', rate: 13 },
  { id: 'pt', label: 'Português', name: 'Portuguese', rate: 13.5 },
  { id: 'nl', label: 'Nederlands', name: 'Dutch', rate: 13.5 },
  { id: 'pl', label: 'Polski', name: 'Polish', rate: 13 },
  { id: 'tr', label: 'Türkçe', name: 'Turkish', rate: 13 },
] as const

type ScriptLanguage = (typeof SCRIPT_LANGUAGES)[number]

export const DEFAULT_SCRIPT_LANGUAGE = 'de'

export const CHARS_PER_SECOND: Readonly<Record<string, number>> = Object.fromEntries(
  SCRIPT_LANGUAGES.map(({ id, rate }) => [id, rate]),
)

export const getLanguage = (id?: string | null): ScriptLanguage =>
  SCRIPT_LANGUAGES.find((language) => language.id === id?.toLowerCase()) ?? SCRIPT_LANGUAGES[0]

/** What a language is called in English, for questions to a model. */
export const languageName = (id?: string | null): string => getLanguage(id).name
