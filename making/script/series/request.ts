const EPISODE = '(?:teil|folge|episode|part)'
const ORDINALS = [
  'zweite[rsn]?|second',
  'dritte[rsn]?|third',
  'vierte[rsn]?|fourth',
  'fünfte[rsn]?|fifth',
  'sechste[rsn]?|sixth',
]
const NUMBERS = ['zwei|two', 'drei|three', 'vier|four', 'fünf|five', 'sechs|six']

/** "Mach bitte …", "In …": behind more words than these a request tells of its film. */
const first = (asked: string) =>
  new RegExp(`^(?:(?!(?:im|vom|über) )\\p{L}+ ){0,5}(?:${asked})(?!\\p{L})`, 'u')
const NUMBERED = first(`${EPISODE} ?(?:nr\\.?|no\\.?|#)? ?(\\d{1,2})(?!\\d)|(\\d{1,2})\\. ${EPISODE}`)
const IN_WORDS = ORDINALS.map((ordinal, index) =>
  first(`(?:${ordinal}) ${EPISODE}|${EPISODE} (?:${ordinal}|${NUMBERS[index]})`),
)
const GOES_ON = first(
  `(?:nächste[rsn]?|next|noch eine) ${EPISODE}|fortsetzung|sequel|geht (?:es|die geschichte|die serie) weiter`,
)

/** The few sure ways to ask for a further episode, for an order that no model has read; null for something new. */
export function detectEpisodeRequest(prompt?: string | null): { episodeNo: number | null } | null {
  const text = (prompt ?? '').normalize('NFC').toLowerCase().trim().replace(/\s+/g, ' ')
  const [, after, before] = NUMBERED.exec(text) ?? []
  const inWords = IN_WORDS.findIndex((way) => way.test(text))
  const episodeNo = Number(after ?? before ?? (inWords < 0 ? 0 : inWords + 2))
  if (episodeNo > 0) return episodeNo > 1 ? { episodeNo } : null
  return GOES_ON.test(text) ? { episodeNo: null } : null
}
