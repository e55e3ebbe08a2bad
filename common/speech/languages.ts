/** `rate` is spoken characters per second, `sample` lets a voice be heard. */
const language = <Id extends string>(
  id: Id,
  label: string,
  name: string,
  rate: number,
  episode: string,
  sample: string,
) => ({ id, label, name, rate, episode, sample })

export const SCRIPT_LANGUAGES = [
  language('de', 'Deutsch', 'German', 13, 'Folge', 'So klingt diese Stimme in deinem Video.'),
  language('en', 'English', 'English', 17, 'Episode', 'This is how this voice sounds in your video.'),
  language('es', 'Español', 'Spanish', 13.5, 'Episodio', 'Así suena esta voz en tu vídeo.'),
  language('fr', 'Français', 'French', 13.5, 'Épisode', 'Voilà comment cette voix sonne dans ta vidéo.'),
  language('it', 'Italiano', 'Italian', 13, 'Episodio', 'Ecco come suona questa voce nel tuo video.'),
  language('pt', 'Português', 'Portuguese', 13.5, 'Episódio', 'É assim que esta voz soa no teu vídeo.'),
  language('nl', 'Nederlands', 'Dutch', 13.5, 'Aflevering', 'Zo klinkt deze stem in je video.'),
  language('pl', 'Polski', 'Polish', 13, 'Odcinek', 'Tak brzmi ten głos w twoim filmie.'),
  language('tr', 'Türkçe', 'Turkish', 13, 'Bölüm', 'Bu ses videonda böyle duyulur.'),
] as const

export const DEFAULT_SCRIPT_LANGUAGE = 'de'

export const CHARS_PER_SECOND: Readonly<Record<string, number>> = Object.fromEntries(
  SCRIPT_LANGUAGES.map(({ id, rate }) => [id, rate]),
)

export const getLanguage = (id?: string | null): (typeof SCRIPT_LANGUAGES)[number] =>
  SCRIPT_LANGUAGES.find((language) => language.id === id?.toLowerCase()) ?? SCRIPT_LANGUAGES[0]

/** Whether films can be told in this language. */
export const isScriptLanguage = (id?: string | null): boolean => SCRIPT_LANGUAGES.some((row) => row.id === id)

/** What a language is called in English, for questions to a model. */
export const languageName = (id?: string | null): string => getLanguage(id).name

/** What people call a language; a code that nobody knows stays as it is. */
export const germanName = (id: string): string => new Intl.DisplayNames('de', { type: 'language' }).of(id)!
