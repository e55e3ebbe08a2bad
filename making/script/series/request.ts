const EPISODE = '(?:teil|folge|episode|part|kapitel|chapter)'

const ORDINALS: Readonly<Record<number, string>> = {
  2: 'zweite zweiter zweites zweiten second',
  3: 'dritte dritter drittes dritten third',
  4: 'vierte vierter viertes vierten fourth',
  5: 'fünfte fünfter fünftes fünften fifth',
  6: 'sechste sechster sixth',
  7: 'siebte siebter seventh',
  8: 'achte achter eighth',
  9: 'neunte neunter ninth',
  10: 'zehnte zehnter tenth',
}
const NUMBERS: Readonly<Record<number, string>> = {
  2: 'zwei two',
  3: 'drei three',
  4: 'vier four',
  5: 'fünf five',
  6: 'sechs six',
  7: 'sieben seven',
  8: 'acht eight',
  9: 'neun nine',
  10: 'zehn ten',
}

const valuesOf = (...tables: Readonly<Record<number, string>>[]) =>
  new Map(
    tables.flatMap((table) =>
      Object.entries(table).flatMap(([value, words]) =>
        words.split(' ').map((word): [string, number] => [word, Number(value)]),
      ),
    ),
  )
const ORDINAL_VALUES = valuesOf(ORDINALS)
const WORD_VALUES = valuesOf(ORDINALS, NUMBERS)

const bounded = (pattern: string) => new RegExp(`(?<![\\p{L}\\p{N}])(?:${pattern})(?![\\p{L}\\p{N}])`, 'u')
const anyOf = (words: ReadonlyMap<string, number>) => [...words.keys()].join('|')

const BY_DIGITS = bounded(`${EPISODE} ?(?:nr\\.?|no\\.?|#)? ?(\\d{1,2})`)
const BY_ORDINAL = bounded(`(${anyOf(ORDINAL_VALUES)}) ${EPISODE}`)
const BY_WORD = bounded(`${EPISODE} (${anyOf(WORD_VALUES)})`)

const GOES_ON = [
  bounded(`(?:nächste[rsn]?|neue|weitere|next|new|another|following) ${EPISODE}`),
  bounded('fortsetzung|fortsetzen|fortführen|fortgesetzt|sequel|follow-up'),
  bounded('weitererzähl\\p{L}*|continu\\p{L}+'),
  bounded('geht(?: es)? weiter|what happens next|wie es weitergeht'),
]

/** Whether a request asks for a further episode, and for which; null when it asks for something new. */
export function detectEpisodeRequest(prompt?: string | null): { episodeNo: number | null } | null {
  const text = (prompt ?? '').toLowerCase().replace(/\s+/g, ' ').trim()
  if (!text) return null
  const found = BY_DIGITS.exec(text)?.[1] ?? BY_ORDINAL.exec(text)?.[1] ?? BY_WORD.exec(text)?.[1]
  if (found) {
    const episodeNo = WORD_VALUES.get(found) ?? Number(found)
    return episodeNo >= 2 ? { episodeNo } : null
  }
  return GOES_ON.some((pattern) => pattern.test(text)) ? { episodeNo: null } : null
}
