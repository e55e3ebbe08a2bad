/*
 * Turns German prompts into English word by word through a fixed table, and pads image prompts
 * into fuller descriptions. A prompt is first scored as a whole, and is left alone unless German
 * outweighs English. A word is looked up as it stands, then by its hyphenated parts or, without a
 * hyphen, by cutting an ending and finally by splitting a compound. The step that pads prompts
 * uses neither the table nor the score.
 */
import { GERMAN_ENGLISH_WORDS } from './germanWords'

const ENDINGS = ['es', 'en', 'em', 'er', 'e', 'ung', 'keit', 'heit']
const SHORTEST_COMPOUND = 6
const LONGEST_HEAD = 12

const known = (word: string) => GERMAN_ENGLISH_WORDS.get(word)

function withoutEnding(word: string): string | undefined {
  for (const ending of ENDINGS) {
    // At least three letters must remain: "rotes" without "es" leaves "rot", which is just enough.
    if (!word.endsWith(ending) || word.length <= ending.length + 2) continue
    const found = known(word.slice(0, -ending.length))
    if (found) return found
  }
  return undefined
}

/** Two known words in one, perhaps with a letter between them. */
function asCompound(word: string): string | undefined {
  if (word.length < SHORTEST_COMPOUND) return undefined
  // Longest head first, so "drachenfeuer" splits after "drachen" before "drache" is tried. Head
  // and tail keep at least three letters each.
  for (let length = Math.min(word.length - 3, LONGEST_HEAD); length >= 3; length--) {
    const head = known(word.slice(0, length))
    if (!head) continue
    const tail = word.slice(length)
    // The tail is tried whole before a joining s or n is dropped from it.
    const found = known(tail) ?? (/^[sn]../.test(tail) ? known(tail.slice(1)) : undefined)
    if (found) return `${head} ${found}`
  }
  return undefined
}

/** A German word in English; what nobody knows comes back as it is. */
export function translateGermanWord(word: string): string {
  if (!word) return word
  const lower = word.toLowerCase()
  const found = known(lower)
  if (found) return found
  if (lower.includes('-')) {
    const parts = lower.split('-')
    // Parts get the exact lookup only, and an unknown one stays in lower case: "Foo-Eule" becomes
    // "foo owl".
    return parts.map((part) => known(part) ?? part).join(' ')
  }
  return withoutEnding(lower) ?? asCompound(lower) ?? word
}

const ENGLISH = new Set([
  ...[...GERMAN_ENGLISH_WORDS.values()].flatMap((value) => value.toLowerCase().split(' ')),
  ...'an its their your my by be at that which who wearing sitting standing looking holding'.split(' '),
])

const WORD = /[\p{L}]+(?:-[\p{L}]+)*/gu

/** English prompts hold words that mean something else in German: "a red hat". */
function isGerman(words: readonly string[]): boolean {
  // An umlaut or ß adds 2. A word of one language counts 1 for its side; one that fits both counts
  // as English unless the table maps it to itself. So "Wolf" adds 0, while "wolf" takes off 1. A
  // tie leaves the prompt as it is.
  let balance = 0
  for (const word of words) {
    const lower = word.toLowerCase()
    const isEnglish = ENGLISH.has(lower)
    const isTranslated = translateGermanWord(word) !== word
    if (/[äöüß]/.test(lower)) balance += 2
    else if (isEnglish !== isTranslated) balance += isTranslated ? 1 : -1
    else if (isEnglish && known(lower) !== lower) balance -= 1
  }
  return balance > 0
}

/** A prompt for services that were taught in English. Signs, numbers and lines stay where they are. */
export function translatePrompt(prompt: string): string {
  const words = prompt.match(WORD) ?? []
  return isGerman(words) ? prompt.replace(WORD, translateGermanWord) : prompt
}

const ORDER =
  /^(replace|change|modify|convert|transform|make|turn|set|add|remove|create|generate|show|draw|paint|give|use)\s+(?:(the|me)\s+)?/i
const RECOLOUR =
  /\bcolors?\b\s+(?:of|on|in)\s+(?:the\s+)?(?:image|picture|photo|screen|video)\s+(?:with|through|to|into|by)\s+(?:the\s+)?(?:colors?\s+)?/i
const COLOURS =
  /\b(black|white|red|blue|green|yellow|purple|violet|pink|orange|cyan|neon|gold|silver|dark|bright|grey|gray)\b/i
const MANY_WORDS = 8

/** Makes a short prompt a full description of a picture. */
export function enhanceImagePrompt(prompt: string): string {
  const short = prompt
    .replace(ORDER, '')
    .replace(RECOLOUR, '')
    .replace(/^the\s+/i, '')
    .replace(/^(colors?|image|picture)\s+/i, '')
    .replace(/\s+/g, ' ')
    .trim()
  // "make it" shrinks to "it", under five characters, so the full prompt is used instead.
  const text = short.length < 5 ? prompt : short
  const count = text.split(/[\s,]+/).filter((word) => word.length >= 2).length
  return count <= MANY_WORDS && COLOURS.test(text)
    ? `abstract digital artwork with a dramatic color palette of ${text}, glowing neon lights, dynamic composition, cinematic lighting, 8k resolution`
    : `${text}, professional digital art, high quality, detailed, cinematic lighting`
}
