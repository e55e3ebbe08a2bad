/** True of any subject, and so of none. */
const FILLER_PHRASES: readonly string[] = [
  'plays an important role',
  'play an important role',
  'plays a key role',
  'plays a vital role',
  'is very important',
  'is highly important',
  'is essential',
  'is fascinating',
  'is amazing',
  'is incredible',
  'highly sensitive',
  'highly specialized',
  'highly specialised',
  "in today's world",
  'in many ways',
  'in various ways',
  'a variety of',
  'has always been',
  'for centuries',
  'it is important to note',
  'one of the most interesting',
  'more than meets the eye',
]

/** German bends its words. */
const FILLER_GERMAN =
  /spiel\p{L}* (?:\p{L}+ )?(?:eine|keine) (?:sehr )?(?:wichtige|große|zentrale|entscheidende|bedeutende|besondere|tragende) rolle|(?:ist|sind) (?:sehr |enorm |äußerst |ungemein )?(?:wichtig|faszinierend|unglaublich|unverzichtbar|erstaunlich|beeindruckend|essenziell|einzigartig)(?! für)(?=[ .,;!]|$)|von großer bedeutung|nicht (?:mehr )?wegzudenken|in der heutigen (?:zeit|welt)|(?:auf|in) (?:vielerlei|vielfältige|verschiedene|unterschiedliche) (?:weise|hinsicht)|eine vielzahl von|seit jeher|seit jahrhunderten|schon immer|es ist wichtig zu|eine[rs]? der (?:interessantesten|spannendsten|faszinierendsten)|mehr als man denkt|mehr, als man denkt/u

/**
 * Looks for the English phrases first, in list order, and then for the German pattern, so at most
 * one phrase comes back even if the text holds several. A phrase counts wherever it stands in the
 * text. The result is the matched wording in lower case, which the caller can quote: "Die Brücke
 * ist nicht mehr wegzudenken" gives "nicht mehr wegzudenken". Null means that nothing was found.
 */
export function fillerPhraseIn(text: string): string | null {
  // The list and the pattern are both written in lower case and the pattern has no case flag, so a
  // new entry with a capital would not match.
  const plain = text.toLowerCase()
  return FILLER_PHRASES.find((phrase) => plain.includes(phrase)) ?? FILLER_GERMAN.exec(plain)?.[0] ?? null
}
