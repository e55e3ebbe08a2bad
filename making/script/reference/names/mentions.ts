/*
 * Searches each turn for names in three passes: introductions, then words after a title, then
 * words set off by a comma. The key is the last word in lower case, so "Lady Berg" and "Berg" meet
 * under "berg".
 */
import type { SpeechTurn } from '../types'
import { introducedWords, isNameLike, TITLED } from './like'
import { HONORIFICS } from './words'

/** A name that somebody says: their own, or that of whom they speak to. */
export interface NameMention {
  key: string
  name: string
  /** Index of the turn. */
  turn: number
  kind: 'self' | 'address'
}

const SHORT_TITLES = ['Mr', 'Mrs', 'Ms', 'Dr']
const CALLED = /,\s+(\p{Lu}[\p{Ll}'’-]{2,})(?=[.!?,]|$)/gu

function titledName(title: string, written: string): string | null {
  const word = written.replace(/[^\p{L}'’-]+$/u, '')
  // A title may itself be followed by a title: "Mr President" becomes "Mr. President". This must
  // come before the name test, which refuses words like "president".
  if (HONORIFICS.includes(word)) return `${title}${SHORT_TITLES.includes(title) ? '.' : ''} ${word}`
  return isNameLike(word) ? `${title} ${word}` : null
}

export const nameMentions = (turns: readonly Pick<SpeechTurn, 'text'>[]): NameMention[] =>
  turns.flatMap(({ text }, turn) => {
    const mentions: NameMention[] = []
    const own = introducedWords(text).filter(isNameLike)
    if (own.length > 0)
      mentions.push({ key: own.at(-1)!.toLowerCase(), name: own.join(' '), turn, kind: 'self' })
    for (const [, title = '', word = ''] of text.matchAll(TITLED)) {
      const name = titledName(title, word)
      if (name) mentions.push({ key: name.split(' ').at(-1)!.toLowerCase(), name, turn, kind: 'address' })
    }
    for (const [, word = ''] of text.matchAll(CALLED)) {
      const key = word.toLowerCase()
      // A word already found in this turn keeps its first kind, so an introduction is not also
      // taken for an address.
      if (isNameLike(word) && !mentions.some((mention) => mention.key === key))
        mentions.push({ key, name: word, turn, kind: 'address' })
    }
    return mentions
  })
