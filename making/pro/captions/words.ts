/*
 * Turns caption text into style ranges that count words, and gives each caption its height. One
 * way splits a caption into its last word and the words before it, with two looks taken from a
 * request; the other gives one look to the longest words that aren't stop words. There, equal
 * lengths favour the later word, and at least one word is taken if any qualifies. Colour and
 * height follow from the caption's index alone, so laying the same captions again gives the same
 * result.
 */
import { hundredths } from '@/common/basics'
import { joinWords, type WordStyle, wordsIn } from '@/common/text'
import { numberIn, type StyledWords } from './request'

/** Words that carry no meaning of their own; none of them is ever set apart. */
const CAPTION_STOP_WORDS: ReadonlySet<string> = new Set(
  `a about actually almost also always am an and apparently are as at basically be been but by can certainly
  completely could definitely did do does don't even ever exactly for from get gets getting go goes going had has have
  he her here him his how i i'm if in inevitably is it it's its just knew know knows let let's lets like literally look
  looking looks make makes making maybe me mean means meant my nearly never no not of oh on or our perhaps possibly
  probably really said say says see seeing seen sees she simply so still talk talking talks tell telling tells than that
  that's the their them then there there's these they this those to totally try trying us very want wanted wants was we
  were what when who whom whose why will with would yeah yes you you're your`.split(/\s+/),
)

/** A caption whose last word looks different from the others; null without a look for both. */
export function styledCue(
  text: string,
  index: number,
  wished: StyledWords | undefined,
): { text: string; wordStyles: WordStyle[] } | null {
  const styles = Array.isArray(wished?.styles) ? wished.styles : []
  const [lead, key] = ['lead', 'key'].map((wanted) => styles.find(({ role }) => role === wanted))
  const words = wordsIn(text)
  if (!lead || !key || words.length === 0) return null
  // A size that is missing, zero or negative counts as 1, so the middle that scales are divided by
  // can't be zero.
  const sizeOf = ({ size }: typeof lead) => (Number(size) > 0 ? Number(size) : 1)
  // Sizes count only relative to each other: with lead 1 and key 2 the middle is 1.5, and the
  // scales come to about 0.67 and 1.33.
  const middle = (sizeOf(lead) + sizeOf(key)) / 2
  const look = (style: typeof lead, from: number, to: number): WordStyle => {
    const colours = (style.colours ?? []).filter(Boolean)
    // Without colours the remainder is NaN, the lookup gives undefined, and the style names no
    // colour.
    const color = colours[index % colours.length]
    return {
      from,
      to,
      ...(color && { color }),
      fontWeight: style.bold ? 800 : 400,
      fontStyle: style.italic ? 'italic' : 'normal',
      scale: hundredths(sizeOf(style) / middle),
    }
  }
  const last = words.length - 1
  // A single word takes the key look; a lead range would end at -1.
  if (last === 0) return { text: words[0]!, wordStyles: [look(key, 0, 0)] }
  return {
    text: wished?.stacked ? `${joinWords(words.slice(0, last))}\n${words[last]}` : joinWords(words),
    wordStyles: [look(lead, 0, last - 1), look(key, last, last)],
  }
}

const GOLDEN = 0.618034

/** Successive captions wander between two heights. */
export function styledCueHeight(index: number, wished: StyledWords | undefined): number | null {
  const heights = Array.isArray(wished?.heights) ? wished.heights.map(numberIn) : []
  const [low, high] = heights.filter((height) => height !== undefined)
  // Also refuses heights given in falling order, since their difference is negative.
  if (low === undefined || high === undefined || high - low < 0.02) return null
  // From 0.6 to 0.8, the first four captions stand at 0.6, 0.724, 0.647 and 0.771.
  return Math.round((low + (high - low) * ((index * GOLDEN) % 1)) * 1000) / 1000
}

/** Sets the longest words that mean something apart. */
export const keyWordStyles = (
  text: string,
  count: number,
  look: Pick<WordStyle, 'color' | 'bg' | 'outlineColor'>,
): WordStyle[] =>
  wordsIn(text)
    .map((word, index) => ({ index, word: word.toLowerCase().replace(/[^\p{L}\d'’]/gu, '') }))
    .filter(({ word }) => word.length > 2 && !CAPTION_STOP_WORDS.has(word.replaceAll('’', "'")))
    .sort((a, b) => b.word.length - a.word.length || b.index - a.index)
    .slice(0, Math.max(1, count))
    .map(({ index }) => index)
    .sort((a, b) => a - b)
    .map((index) => ({ from: index, to: index, ...look }))
