import { mediaKindOf } from '@/common/media'

const isLanguage = (code: string) =>
  new Intl.DisplayNames('de', { type: 'language', fallback: 'none' }).of(code) !== undefined

/** What else stands behind a language, as in "de-v2", is no part of it. */
const REGION = /^(?:[a-z]{2}|\d{3}|han[st]|latn|cyrl)$/

/** The code that everybody knows: "de" for "ger". */
function codeOf(said: string): string {
  const [language = '', region = ''] = said.toLowerCase().split('-')
  const [code = ''] = Intl.getCanonicalLocales(language)[0]!.split('-')
  return REGION.test(region) ? `${code}-${region}` : code
}

/** In which language a caption file says that it is written: at its beginning, or by a name such as "Film.en.srt". */
export function languageOfFile(name: string, text: string): string | undefined {
  const [head = ''] = /^\uFEFF?WEBVTT[\s\S]*?(?:\n\s*\n|$)/.exec(text) ?? []
  const said = /^language:\s*([a-z]{2,3}(?:-\w+)?)\s*$/im.exec(head)?.[1]
  const film = name.replace(/(?:\.(?:forced|sdh|cc))?\.\w+$/i, '')
  const named = /\.([a-z]{2,3}(?:-\w{2,4})?)$/i.exec(film)?.[1]
  // "Film.ts.srt" belongs to a film, and "Film.alt.srt" is an old one.
  const isNamed = named && !mediaKindOf(film) && /^[a-z]{2}(?:-|$)/.test(codeOf(named))
  const code = said ? codeOf(said) : isNamed && codeOf(named)
  return code && isLanguage(code) ? code : undefined
}
