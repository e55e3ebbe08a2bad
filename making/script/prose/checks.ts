import type { Entity } from '../records'
import { saysSame } from '../words/sameness'
import { splitParagraphs, splitSentences, wordsOf } from '../words/sentences'
import { wholeWords } from '../words/values'
import type { WordBudget } from './budget'

const TOLERANCE = 0.12

interface ProseCheckOptions {
  entities?: readonly Entity[]
  sceneCount?: number
  budget: Pick<WordBudget, 'words'>
  maxWords: number
}

function lengthFaults(count: number, words: number): string[] {
  const off = Math.round(Math.abs(count - words))
  if (count < (1 - TOLERANCE) * words)
    return [
      `Too short: ${count} words. Write about ${words} — add ${off} words of real content, not padding.`,
    ]
  if (count > (1 + TOLERANCE) * words)
    return [
      `Too long: ${count} words. Cut it to about ${words} — remove ${off} words, keeping the structure.`,
    ]
  return []
}

const anyOf = (names: readonly string[]) => new RegExp(wholeWords(names).source, 'giu')

const plain = (sentence: string) =>
  sentence
    .toLowerCase()
    .replace(/[^\p{L}\p{N} ]/gu, '')
    .trim()

function repetitionFault(sentences: readonly string[], names: readonly string[]): string[] {
  const said: string[] = []
  // A name that comes back says nothing again; a product has to.
  const unnamed = (sentence: string) => (names.length > 0 ? sentence.replace(anyOf(names), ' ') : sentence)
  for (const sentence of sentences) {
    const earlier = said.find(
      (other) => plain(other) === plain(sentence) || saysSame(unnamed(other), unnamed(sentence)),
    )
    if (earlier)
      return [`"${sentence}" says what "${earlier}" already said. Every sentence must add something new.`]
    said.push(sentence)
  }
  return []
}

/** What is wrong with a narration, for the model that wrote it. */
export function proseFaults(text: string, options: ProseCheckOptions): string[] {
  const { sceneCount = 0, budget, maxWords, entities = [] } = options
  const paragraphs = splitParagraphs(text)
  const sentences = paragraphs.flatMap(splitSentences)
  if (sentences.length === 0) return ['The draft is empty.']
  const tooLong = sentences.find((sentence) => wordsOf(sentence).length > maxWords)
  return [
    ...(sceneCount > 0 && paragraphs.length !== sceneCount
      ? [
          `There are ${paragraphs.length} paragraphs; there must be exactly ${sceneCount}, one per scene, separated by a blank line.`,
        ]
      : []),
    ...lengthFaults(
      sentences.reduce((sum, sentence) => sum + wordsOf(sentence).length, 0),
      budget.words,
    ),
    ...repetitionFault(
      sentences,
      entities.map(({ name }) => name),
    ),
    ...(tooLong
      ? [
          `"${tooLong}" is ${wordsOf(tooLong).length} words; no sentence may be longer than ${maxWords}, because each becomes one picture of a few seconds. Split it or shorten it.`,
        ]
      : []),
  ]
}
