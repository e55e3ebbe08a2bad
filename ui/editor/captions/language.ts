import { mediaKindOf } from '@/common/media'

const isLanguage = (code: string) =>
  new Intl.DisplayNames('de', { type: 'language', fallback: 'none' }).of(code) !== undefined

/** In which language a caption file says that it is written: at its beginning, or by a name such as "Film.en.srt". */
export function languageOfFile(name: string, text: string): string | undefined {
  const [head = ''] = /^\uFEFF?WEBVTT[\s\S]*?(?:\n\s*\n|$)/.exec(text) ?? []
  const film = name.replace(/\.\w+$/, '')
  const said =
    /^language:\s*([a-z]{2,3}(?:-\w+)?)\s*$/im.exec(head)?.[1] ??
    /\.([a-z]{2,3}(?:-\w{2,4})?)$/i.exec(film)?.[1]
  // "Film.ts.srt" belongs to a film.
  return said && !mediaKindOf(film) && isLanguage(said) ? said.toLowerCase() : undefined
}
