const BEFORE = 'am|vom|zum|zur|im|ins|beim|der|die|das|dem|den|des'
const AFTER =
  'Januar|Februar|März|April|Mai|Juni|Juli|August|September|Oktober|November|Dezember|' +
  'Jahrhundert|Jahrtausend|Weltkrieg|Advent'
const ORDINAL = `(?<!\\p{L})(?:${BEFORE})\\s\\d{1,3}\\.(?=\\s)|(?<!\\d)\\d{1,2}\\.(?=\\s(?:${AFTER}))`

/** German writes "the third" with a full stop, which ends no sentence: "am 3. Oktober", "im 19. Jahrhundert". */
export const ORDINALS = new RegExp(ORDINAL, 'giu')

const SINGLE = new RegExp(ORDINAL, 'iu')

/** The same for a word between its neighbours. */
export const isOrdinal = (before: string, word: string, after: string): boolean =>
  /^\d{1,3}\.$/.test(word) && SINGLE.test(`${before} ${word} ${after}`)
