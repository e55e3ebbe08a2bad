/** Those of some pieces that say something. */
export const joinPresent = (
  pieces: readonly (string | null | undefined | false)[],
  separator = ', ',
): string => pieces.filter(Boolean).join(separator)

/** A piece with its label; nothing when it says nothing. */
export const labelled = (label: string, text: string, end = ''): string =>
  text ? `${label}${text}${end}` : ''

export const capitalised = (text: string): string => text.charAt(0).toUpperCase() + text.slice(1)

export const withoutEnd = (text: string): string => text.trim().replace(/[.;,:\s]+$/, '')

export function asSentence(text: string): string {
  const plain = text.trim().replace(/[.;,\s]+$/, '')
  return plain && `${capitalised(plain)}.`
}

/** The first parts of a description, as long as they are whole; the first may be twice as long. */
export function firstParts(text: string, mostWords: number): string {
  const wordsIn = (part: string) => part.split(/\s+/).filter(Boolean)
  const [first = '', ...others] = text.split(/(?=[,;.](?:\s|$))/)
  let short = wordsIn(first)
    .slice(0, 2 * mostWords)
    .join(' ')
  for (const part of others) {
    if (wordsIn(short + part).length > mostWords) break
    short += part
  }
  return withoutEnd(short)
}

export const withoutQuotes = (text: string): string => text.replace(/["“”„«»]/g, '').trim()
