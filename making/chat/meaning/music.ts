import { asksForClip } from './clip'
import { asksForChange } from './edit'
import { asksForFilm } from './film'
import { pattern, words } from './words'

const NAMED = pattern('musi[ck]', words('lied(?:er)?', 'songs?', 'nimm', 'such\\p{L}*'))
/** Length, shape, language and texts of a film. */
const ORDERED = pattern(
  words(
    'hochformat|querformat|(?:unter)?titel\\p{L}*|subtitles|sekunden?|minuten?|seconds?|minutes?',
    '(?:auf|in)\\s+(?:deutsch|englisch|französisch|spanisch|italienisch|türkisch|polnisch|english|german)',
  ),
)

/** Whether something can answer the question for a film's music: "Etwas mit Geigen", but not "Den Titel größer". */
export function canMeanMusic(text: string): boolean {
  if (asksForClip(text) || asksForFilm(text)) return false
  const isOneWord = !/\s/.test(text.trim())
  return isOneWord || NAMED.test(text) || !(asksForChange(text) || ORDERED.test(text))
}
