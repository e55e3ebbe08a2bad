import { isInitial, isOrdinal } from '@/common/speech'

const list = (text: string) => text.split(' ')

/** Words that a full stop follows without ending the sentence. */
const SENTENCE_ABBREVIATIONS = new Set([
  ...list('mr mrs ms dr st jr sr vs prof gen sen rep gov lt col sgt no'),
  ...list(
    'abzgl bspw bzw ca chr co dipl evtl exkl fr geb gest ggf hl hr ing inkl jh mio mrd nr sog str tel tsd vgl zzgl',
  ),
  ...list('bijv bkz blz dhr doç dott dra godz mevr mgr mlle mme np örn sig sra srta św tj tzw ud uds ul'),
])

/** Written with their full stops; as letters alone nobody would know them. */
const SPELLED_OUT = new Set(
  list(
    'a.d. a.u.b. d.h. d.w.z. e.v. i.d.r. i.p.v. m.b.t. m.e. n.a.v. n.chr. o.a. o.ä. p.ej. s.o. s.r.l. s.u. u.a. u.ä. u.u. v.a. v.chr. z.b. z.t.',
  ),
)

const PRONOUNS = list('i you he she it we they')
const AUXILIARIES = list('do does did have has had will would can could shall should may might must')

const contracted = (words: string[], endings: string[]) =>
  words.flatMap((word) => endings.flatMap((ending) => [`${word}'${ending}`, `${word}’${ending}`]))

const GERMAN_JOINTS = list('und oder aber sondern denn weil wenn dass ob als wie damit')
const GERMAN_WEAK_ENDS = list(
  'der die das den dem des ein eine einen einem einer eines kein keine keinen im am auf aus bei beim mit nach ohne über um unter vor für durch gegen zum zur vom von zu bis seit sehr ganz mein meine dein deine sein seine ihr ihre unser unsere',
)

/** A caption should not end on one of these. */
export const WEAK_END_WORDS: ReadonlySet<string> = new Set([
  ...list(
    'a an the and or but so because if when than to of in on at for from by as with without about into & co.',
  ),
  ...list('that which not me him her us them my your his its our their am is are was were be been being'),
  ...GERMAN_JOINTS,
  ...GERMAN_WEAK_ENDS,
  ...PRONOUNS,
  ...AUXILIARIES,
  ...contracted(PRONOUNS, ['m', 've', 'll', 'd', 's', 're']),
  ...contracted(
    AUXILIARIES.map((word) => `${word}n`),
    ['t'],
  ),
])

/** A caption should rather not begin with one of these. */
export const WEAK_START_WORDS: ReadonlySet<string> = new Set([
  ...list('and or but so because if when than to of in on at for from by as with without &'),
  // "4,99 €" stays together.
  ...list('€ $ £ % °c euro dollar cent uhr prozent percent grad'),
])

const EDGE = String.raw`.,?!¿¡:;"“”„‟«»‹›()[\]{}…–—\-‘’'\`´`
const LEADING_EDGE = new RegExp(`^[${EDGE}]+`)
/** From its first mark on: to begin anew at each of a million would take minutes. */
const TRAILING_EDGE = new RegExp(`(?<![${EDGE}])[${EDGE}]+$`)
/** All but those that belong to a word, which goes on small behind them or ends so: "P!nk", "SCHÜLER:INNEN". */
const INNER_MARKS = /(?!(?<=\p{L})(?:[:!?]\p{Ll}|:\/\/|:(?:In|IN)(?:nen|NEN)?(?!\p{L})))[,;:?!"“”„«»]+/gu
/** All but those of "1914–1918". */
const DASHES = /(?!(?<=\d)–\d)[–—…]+/g
const INITIALS = /(?<!\p{L})(?:\p{L}\.)+\p{L}?(?!\p{L})/gu

/** An abbreviation of several letters with their full stops, without what stands around it. */
function spelledOut(text: string): string | undefined {
  const bare = text.replace(/^[("„»]+|(?<![,;:!?)"“«])[,;:!?)"“«]+$/g, '')
  return SPELLED_OUT.has(bare.toLowerCase()) ? bare : undefined
}

function cleanPiece(piece: string): string {
  const abbreviation = spelledOut(piece)
  if (abbreviation) return abbreviation
  const text = piece.replace(INITIALS, (initials) =>
    initials.length >= 3 ? initials.replaceAll('.', '').toUpperCase() : initials,
  )
  // "the boys' room", "un po', grazie"; in "He says 'yes'." it is a quote.
  const ending = /(?:s(?=.$)|^po)(['’])[.,;:!?]*$/i.exec(text)?.[1]
  // "the '90s", "'s avonds"
  const isShortened = /^['’](?:\d|[nst]$)/i.test(text)
  const headless = text.replace(LEADING_EDGE, '')
  let clean = headless.replace(TRAILING_EDGE, '')
  // "-5 Grad", "Vor- und Nachteile"
  const isMinus = /^\d/.test(clean) && text.at(-headless.length - 1) === '-'
  if (/\p{L}$/u.test(clean) && headless[clean.length] === '-') clean += '-'
  if (isMinus) clean = `-${clean}`
  if (ending && /(?:s|po)$/i.test(clean)) clean += ending
  if (isShortened && clean) clean = text[0] + clean
  return clean
    .replace(INNER_MARKS, (marks, at: number) =>
      /\d/.test(clean[at - 1] ?? '') && /\d/.test(clean[at + marks.length] ?? '') ? marks : ' ',
    )
    .trim()
}

/** What a caption shows for a word of the transcript; can be several words, or none. */
export function cleanCaptionWord(value: unknown): string {
  const text = String(value ?? '').trim()
  const labelled = /^(\S.*?:)\s+(\S[\s\S]*)$/.exec(text)
  if (labelled) {
    const rest = cleanCaptionWord(labelled[2])
    return rest ? `${labelled[1]} ${rest}` : labelled[1]!
  }
  return text
    .replace(/(?<![\p{L}\d])[–−](?=\d)/gu, '-')
    .replace(DASHES, ' ')
    .split(/\s+/)
    .map(cleanPiece)
    .filter(Boolean)
    .join(' ')
    .replace(/\s+/g, ' ')
}

/** Where the other words of an abbreviation can stand: "z. B.", "i. d. R." */
const AROUND = [
  [0, 1],
  [-1, 0],
  [0, 2],
  [-1, 1],
  [-2, 0],
] as const

/** Whether the full stop of a word belongs to it, and the sentence goes on. */
export function isStopWithin(words: readonly string[], at: number): boolean {
  const [before = '', word = '', after = ''] = [words[at - 1], words[at], words[at + 1]]
  if (!/^[^.]+\.[^.]*$/.test(word)) return false
  return (
    isOrdinal(before, word, after) ||
    isInitial(before, word, after) ||
    // "GmbH & Co. KG", "Äpfel usw. und mehr"
    (before === '&' && /^co\.$/i.test(word)) ||
    (/^(?:usw|etc)\.$/i.test(word) && /^\p{Ll}/u.test(after)) ||
    AROUND.some(([from, to]) => spelledOut(words.slice(Math.max(0, at + from), at + to + 1).join('')))
  )
}

export function isSentenceEnd(word: unknown): boolean {
  const text = String(word ?? '')
    .trim()
    .replace(/["“”„'’»›)\]}」』]+$/, '')
  if (/[?!…。？！؟۔।]$/.test(text)) return true
  if (!text.endsWith('.')) return false
  const last = text.split(/[-–—]/).at(-1)!
  return !/^(?:\p{L}\.){2,}$/u.test(last) && !SENTENCE_ABBREVIATIONS.has(last.slice(0, -1).toLowerCase())
}
