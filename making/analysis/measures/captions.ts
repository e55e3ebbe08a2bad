/*
 * Turns what a model says of pictures into short, plain sentences that can stand alone or within
 * other sentences.
 */
import type { AnalysisStages } from '@/common/analysis'

type Scene = AnalysisStages['scene'] | null

/** Patterns in the order in which they are replaced. */
const HEDGES: readonly [pattern: RegExp, plain: string][] = [
  [/\bwhat (?:appears|seems|looks) to be\b\s+/gi, ''],
  [/\b(?:appears|seems|looks) to be\b/gi, 'is'],
  [/\b(?:appear|seem|look) to be\b/gi, 'are'],
  [/\b(?:possibly|likely|probably|perhaps)\s+/gi, ''],
  [/\bit (?:seems|appears) (?:that|like)\b\s*/gi, ''],
]

const OPENING =
  /^(?:the|this|an?) (?:image|picture|photo|photograph|frame|screenshot|scene|video) (?:shows|depicts|features|captures|is of|is|contains|displays) (?:a (?:close[- ]up|screenshot|view) of )?/i

const collapsed = (text: string) => text.replaceAll(/\s+/g, ' ').trim()

/** What a model says of a picture, as one plain sentence without its "maybe". */
export function cleanCaption(caption: unknown): string {
  // Marks and double spaces go first, because OPENING is tied to the start and expects single
  // spaces: "This *picture* is a close-up of two cats" leaves "two cats".
  let text = collapsed(
    String(caption ?? '')
      .replaceAll(/<pad>|<\/?s>/g, '')
      .replaceAll(/[*_`#>]+/g, '')
      .replaceAll(/\s*[—–]\s*|\s+--\s+/g, ', '),
  ).replace(OPENING, '')
  for (const [pattern, plain] of HEDGES) text = text.replaceAll(pattern, plain)
  // Removed words leave gaps and stray commas behind, so the text is tidied once more.
  text = collapsed(text)
    .replaceAll(/\s+([,.;])/g, '$1')
    .replaceAll(/^[\s,;]+|[\s,;]+$/g, '')
  if (!text) return ''
  return text[0]!.toUpperCase() + text.slice(1) + (/[.!?]$/.test(text) ? '' : '.')
}

export function firstSentence(text: string, mostWords = 28): string {
  // A stop ends the sentence only before a space or the end, so "3.5" stays whole; without one,
  // all of the text counts.
  const sentence = /^[\s\S]+?[.!?](?=\s|$)/.exec(text)?.[0] ?? text
  const words = sentence.split(' ')
  return words.length > mostWords ? `${words.slice(0, mostWords).join(' ').replace(/[,;]$/, '')}.` : sentence
}

/** For the middle of a sentence; TV and DJ stay as they are. */
export function lowerInitial(text: string): string {
  if (text.length < 2) return text.toLowerCase()
  return /\p{Lu}/u.test(text[1]!) ? text : text[0]!.toLowerCase() + text.slice(1)
}

export const sceneCaptions = (scene: Scene | undefined) =>
  (scene?.per_shot ?? [])
    .flatMap((entry) => {
      const caption = cleanCaption(entry.caption)
      // Entries without a shot number, or with nothing left after cleaning, drop out.
      return typeof entry.shot === 'number' && caption ? [{ ...entry, shot: entry.shot, caption }] : []
    })
    .sort((a, b) => a.shot - b.shot)
