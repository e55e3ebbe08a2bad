/**
 * Splits texts into lower-case words and decides when two words count as the same. Words are runs
 * of letters and digits of any script. German and English filler words are dropped, along with
 * words for the medium such as "video" or "bild".
 */
const STOP_WORDS = new Set(
  `a an and are as at be but by for from has have in into is it its of on or that the their this to was were with
  what when where which who will about over under after before than then there these those they der die das und ein
  eine einer eines den dem des mit von für auf ist sind im in zu zum zur als auch wie was video videos clip footage
  picture image photo bild bilder`.split(/\s+/),
)
/** What a word may have more and still be the same: Russia, Russians. */
const ENDINGS = new Set(['s', 'i', 'is', 'n', 'an', 'ns', 'ans', 'ian', 'ians', 'ese', 'ish'])
const LEAST_STEM = 4

export const unique = <T>(values: readonly T[]): T[] => [...new Set(values)]

const wordsIn = (text: string) => text.toLowerCase().split(/[^\p{L}\p{N}]+/u)

/**
 * Drops plain numbers, which namedWords keeps: "World Cup 2014" gives world and cup here, and 2014
 * as well there.
 */
export const keywords = (text: string): string[] =>
  wordsIn(text).filter((word) => word.length >= 3 && !STOP_WORDS.has(word) && !/^\p{N}+$/u.test(word))

/** Likewise of a name, to which years and numbers belong. */
export const namedWords = (text: string): string[] =>
  wordsIn(text).filter((word) => (word.length >= 3 || /\p{N}/u.test(word)) && !STOP_WORDS.has(word))

export function isSameWord(one: string, other: string): boolean {
  if (one === other) return true
  const [short, long] = one.length < other.length ? [one, other] : [other, one]
  // "russia" and "russians" differ by "ns" and match; "car" and "cars" don't, as three letters are
  // too short a stem. Case matters here, so both words must be lower-case already.
  return short.length >= LEAST_STEM && long.startsWith(short) && ENDINGS.has(long.slice(short.length))
}
