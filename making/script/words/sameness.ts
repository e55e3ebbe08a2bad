const STOP_WORDS = new Set(
  (
    'were this that with from have does your their they them about into over what when where which would could ' +
    'should will than then there these those been being each other some very also just like make makes made ' +
    'uses used'
  ).split(' '),
)

export const contentWords = (text?: string | null): string[] =>
  (text ?? '')
    .toLowerCase()
    .split(/[^\p{L}\d]+/u)
    .filter((word) => word.length > 3 && !STOP_WORDS.has(word))

const numbersIn = (text: string) => (text.match(/\d+(?:[.,]\d+)?/g) ?? []).join(' ')

const PARTICLES = new Set('auf unter ab an aus ein zu los up down in out on off'.split(' '))
const NOT = new Set('nicht kein keine keinen keiner nie not no never'.split(' '))

/** Small words that turn what is said into its opposite: "geht auf" and "geht unter", "nicht". */
function sense(text: string): string {
  const words = text.toLowerCase().match(/\p{L}+/gu) ?? []
  const last = words.at(-1) ?? ''
  return `${PARTICLES.has(last) ? last : ''} ${words.some((word) => NOT.has(word))}`
}

/** Whether two texts say the same thing in nearly the same words. */
export function saysSame(a: string, b: string): boolean {
  if (numbersIn(a) !== numbersIn(b) || sense(a) !== sense(b)) return false
  const [first, second] = [contentWords(a), contentWords(b)]
  const [shorter, longer] = second.length < first.length ? [second, first] : [first, second]
  return shorter.length > 0 && shorter.filter((word) => longer.includes(word)).length >= 0.8 * shorter.length
}

type Lit = { light?: string } | null
/** Noon doesn't become night within a take. */
export const isLitAs = (one?: Lit, other?: Lit): boolean =>
  one?.light === other?.light || saysSame(one?.light ?? '', other?.light ?? '')
