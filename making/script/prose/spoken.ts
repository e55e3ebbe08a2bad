import { wordsOf } from '../words/sentences'

/** A sentence ends with a mark; a colon leads to something else. */
const ENDED = /[^\p{L}\p{N}\s:*_)][\s"“”»«’'‘)*_]*$/u
const QUOTES = /^[\s*_]*["„“«»‚‘']/u
const LONGEST_HEADING = 8

/** What stands in square brackets, behind "#" or in bold before a sentence is there for the eye. */
const ASIDES = /\[[^\]\n]*\]|^[ \t]*#+ [^\n]*|^[ \t]*\*\*[^*\n.!?…]+\*\*(?=\s*(?:\n|$|\p{Lu}|["„“»]))/gmu
const STAGE_DIRECTION = /^\s*\([^()]*\)\s*$/

function isSpoken(line: string, at: number, lines: readonly string[]): boolean {
  if (!line.trim()) return true
  if (!/\p{L}/u.test(line) || STAGE_DIRECTION.test(line)) return false
  const [before = '', next = ''] = [lines[at - 1], lines[at + 1]]
  const following = lines.slice(at + 1).find((other) => other.trim()) ?? ''
  if (ENDED.test(line) || !following || QUOTES.test(following)) return true
  if (line.trim().endsWith(':')) return lines.slice(0, at).some((other) => other.trim())
  // Verses go on from line to line, and so does a sentence that was broken.
  const isVerse =
    [before, next].some((other) => other.trim() && !ENDED.test(other)) || /^\s*\p{Ll}/u.test(next)
  return isVerse || wordsOf(line).length > LONGEST_HEADING
}

const NUMBER = /^\s*(\d+)[.)]\s+/

/**
 * A narration without headings, numbers and directions, which would be read out. It knows no words, so it holds in every
 * language.
 */
export function onlySpoken(text: string): string {
  const spoken = text
    .replace(ASIDES, '')
    .split('\n')
    .filter(isSpoken)
    .join('\n')
    .replaceAll('*', '')
    .split(/\n\s*\n/)
    .map((paragraph) => paragraph.trim())
    .filter(Boolean)
  const isNumbered = spoken.every((paragraph, at) => Number(NUMBER.exec(paragraph)?.[1]) === at + 1)
  return spoken
    .map((paragraph) => (isNumbered && spoken.length > 1 ? paragraph.replace(NUMBER, '') : paragraph))
    .join('\n\n')
}
