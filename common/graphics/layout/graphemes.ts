import { capitalParts, inCapitals } from '@/common/basics'
import type { TextStyle } from '../text/style'

const segmenter = new Intl.Segmenter()

/** What people see as one letter each. */
export const splitGraphemes = (text?: string | null): string[] =>
  Array.from(segmenter.segment(text ?? ''), ({ segment }) => segment)

const WHITESPACE = /^[\t-\r \u1680\u2000-\u2006\u2008-\u200a\u2028\u2029\u205f\u3000]+$/

/** Where a line may break; no-break spaces are no such place. */
export const isWhitespaceText = (text: string): boolean => WHITESPACE.test(text)

export interface TextItem {
  text: string
  scale: number
  isSpace: boolean
}

const SMALL_CAPS_SCALE = 0.8

const item = (text: string, scale = 1): TextItem => ({ text, scale, isSpace: isWhitespaceText(text) })

/** The letters of a paragraph as they are drawn; one letter may become two: "ß" is "SS" in capitals. */
export function textItems(paragraph: string, caps: TextStyle['caps']): TextItem[] {
  const items = (text: string) => splitGraphemes(text).map((grapheme) => item(grapheme))
  if (caps !== 'smallCaps') return items(caps === 'allCaps' ? inCapitals(paragraph) : paragraph)
  return capitalParts(paragraph).flatMap((part, i) =>
    i % 2
      ? items(part)
      : splitGraphemes(part).flatMap((text) => {
          const upper = text.toUpperCase()
          return upper === text
            ? item(text)
            : splitGraphemes(upper).map((capital) => item(capital, SMALL_CAPS_SCALE))
        }),
  )
}
