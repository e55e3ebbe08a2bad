const BEFORE = 'am|vom|zum|zur|im|ins|beim|der|die|das|dem|den|des'
const AFTER =
  'Januar|Februar|März|April|Mai|Juni|Juli|August|September|Oktober|November|Dezember|' +
  'Jahrhundert|Jahrtausend|Weltkrieg|Advent'
const ORDINAL = `(?<!\\p{L})(?:${BEFORE})\\s\\d{1,3}\\.(?=\\s)|(?<!\\d)\\d{1,2}\\.(?=\\s(?:${AFTER}))`

/** German writes "the third" with a full stop, which ends no sentence: "am 3. Oktober", "im 19. Jahrhundert". */
export const ORDINALS = new RegExp(ORDINAL, 'giu')

const SINGLE = new RegExp(ORDINAL, 'iu')

/** The same for a word between its neighbours, also for "Ludwig XIV. war". */
export const isOrdinal = (before: string, word: string, after: string): boolean =>
  /^(?:\d{1,3}|[IVX]+)\.$/.test(word) && (/^\p{Ll}/u.test(after) || SINGLE.test(`${before} ${word} ${after}`))

/** What a single letter names by itself: "Vitamin C." can end a sentence. */
export const LETTERED = 'Vitamin|Plan|Typ|Type|Klasse|Class|Gruppe|Group|Punkt|Teil|Part|Hepatitis|Option'
const IS_LETTERED = new RegExp(`^(?:${LETTERED})$`)

/** Whether a word is a shortened first name: "John F. Kennedy". */
export const isInitial = (before: string, word: string, after: string): boolean =>
  /^(?!I\.)\p{Lu}\.$/u.test(word) && /^\p{Lu}(?:\.|\p{Ll})/u.test(after) && !IS_LETTERED.test(before)
