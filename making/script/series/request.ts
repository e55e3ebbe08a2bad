/** In the languages that films speak. */
const EPISODE =
  '(?:teil|folge|episode|part|kapitel|chapter|épisode|chapitre|partie|episodio|capítulo|capitolo|puntata|parte|aflevering|deel|odcinek|część|bölüm)'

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

const ROMAN: Readonly<Record<string, number>> = {
  ii: 2,
  iii: 3,
  iv: 4,
  v: 5,
  vi: 6,
  vii: 7,
  viii: 8,
  ix: 9,
  x: 10,
}

const NAMED = [
  bounded(`${EPISODE} ?(?:nr\\.?|no\\.?|#)? ?(\\d{1,2})`),
  bounded(`(\\d{1,2})\\. ?${EPISODE}`),
  bounded(`(${anyOf(ORDINAL_VALUES)}) ${EPISODE}`),
  bounded(`${EPISODE} (${anyOf(WORD_VALUES)}|${Object.keys(ROMAN).join('|')})`),
]
/** "Im zweiten Teil" speaks of a part of the film itself. */
const WITHIN = /(?:^|\s)(?:im|am|beim|vom|des|jede[rnms]?|in the|of the)(?:\s\p{L}+)?\s*$/u

const ASKS =
  '(?:(?:bitte|ich|wir|möchten?|will|wollen|brauche?n?|mache?|erstelle?|schreibe?|drehe?|erzähle?|produziere?|mir|uns|jetzt|und|nun|noch|die|den|das|der|eine?n?|kannst|du|please|i|we|want|need|make|create|write|me|us|now|and|the|an?|les?|la|el|il|un[ae]?|fais|faites|haz|fai|maak) )*'
const GOES_ON = [
  new RegExp(
    `^${ASKS}(?:nächste[rsn]?|neue|weitere|next|new|another|following|prochaine?|nouvel|próximo|siguiente|nuev[ao]|prossim[ao]|nuov[ao]|volgende|nieuwe|następny|kolejny|sonraki|yeni) ${EPISODE}(?![\\p{L}\\p{N}]| (?:jede|pro|every|each))`,
    'u',
  ),
  new RegExp(
    `^${ASKS}(?:continue|continuation|weitererzähl\\p{L}*|erzähl\\p{L}* .{0,40}weiter)(?!\\p{L})`,
    'u',
  ),
  new RegExp(`^${ASKS}noch eine (?:folge|episode)(?![\\p{L}\\p{N}])`, 'u'),
  bounded(
    `${EPISODE} (?:suivante?|siguiente|successiv[oa]|seguinte)|weiter mit (?:der|meiner|unserer) (?:serie|geschichte)`,
  ),
  bounded('fortsetzung|fortsetzen|fortführen|fortgesetzt|sequel|follow-up'),
  bounded('geht (?:.{0,40} )?weiter|what happens next|wie (?:es|.{0,40}) weitergeht'),
]

/** What a request asks for at first; what comes later tells of the film. */
const firstSentence = (text: string) => text.split(/(?<=[^\d\s.]{2}[.!?])(?<!\b(?:nr|no)\.)\s|\n/u)[0]!

/** Whether a request asks for a further episode, and for which; null when it asks for something new. */
export function detectEpisodeRequest(prompt?: string | null): { episodeNo: number | null } | null {
  const text = firstSentence((prompt ?? '').normalize('NFC').toLowerCase().trim()).replace(/\s+/g, ' ')
  if (!text) return null
  const found = NAMED.map((pattern) => pattern.exec(text)).find((match) => match !== null)
  if (found && !WITHIN.test(text.slice(0, found.index))) {
    const named = found[1]!
    const episodeNo = WORD_VALUES.get(named) ?? ROMAN[named] ?? Number(named)
    return episodeNo >= 2 ? { episodeNo } : null
  }
  return GOES_ON.some((pattern) => pattern.test(text)) ? { episodeNo: null } : null
}
