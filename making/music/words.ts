/** The library is English; so begin the words that people say. */
const ENGLISH: readonly [begins: RegExp, word: string][] = [
  [/^klavier/, 'piano'],
  [/^gitarre/, 'guitar'],
  [/^(?:geige|violin)/, 'violin'],
  [/^schlagzeug/, 'drums'],
  [/^orchest/, 'orchestral'],
  [/^klassi/, 'classical'],
  [/^elektr/, 'electronic'],
  [/^akust/, 'acoustic'],
  [/^(?:ruhig|sanft|entspannt|leise)/, 'calm'],
  [/^(?:fröhlich|heiter|lustig|gut gelaunt)/, 'happy'],
  [/^(?:traurig|melanchol)/, 'sad'],
  [/^(?:episch|heroisch)/, 'epic'],
  [/^(?:dramatisch|spannend)/, 'dramatic'],
  [/^(?:düster|dunkel|unheimlich)/, 'dark'],
  [/^(?:schnell|flott|treibend|energie)/, 'upbeat'],
]

const SHORTEST = 3

/** Words that may find music where a whole phrase finds none: "ruhiges Klavier" is "piano" and "calm". */
export function singleWords(phrases: readonly string[]): string[] {
  const english = (word: string) => ENGLISH.find(([begins]) => begins.test(word))?.[1]
  const found = phrases.flatMap((phrase) => {
    const words = phrase.toLowerCase().split(/[^\p{L}\d-]+/u)
    // The last word of a phrase is what it is about.
    return words
      .reverse()
      .flatMap((word) => english(word) ?? (words.length > 1 && word.length >= SHORTEST ? word : []))
  })
  return [...new Set(found)].filter((word) => !phrases.some((phrase) => phrase.toLowerCase() === word))
}
