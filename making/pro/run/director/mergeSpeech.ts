import type { Windows } from '@/making/analysis'
import type { Fields } from './findings'
import { isIn } from './windows'

interface Spoken {
  start: number
  end: number
  word?: string
  text?: string
}
interface Speech extends Fields {
  words: Spoken[]
  segments: Spoken[]
}

const isSpeech = (found: unknown): found is Speech =>
  ['words', 'segments'].every((name) => Array.isArray((found as Fields | undefined)?.[name]))

const inOrder = (...lists: Spoken[][]) => lists.flat().sort((one, other) => one.start - other.start)

/** What is heard on one side of the windows' edges; a sentence that reaches over one keeps its words there. */
function heard({ words, segments }: Speech, isOwn: (one: Spoken) => boolean) {
  const sentences = segments.flatMap((one) => {
    const all = words.filter(({ start }) => start >= one.start - 0.01 && start < one.end)
    const own = all.filter(isOwn)
    if (own.length === all.length) return all.length > 0 || isOwn(one) ? [one] : []
    const [first, last] = [own[0], own.at(-1)]
    const text = own.map(({ word }) => word).join(' ')
    return first && last ? [{ ...one, start: first.start, end: last.end, text }] : []
  })
  return { words: words.filter(isOwn), segments: sentences }
}

/** What both looks heard, and what follows from that; nothing where one of them has no words. */
export function mergedSpeech(before: unknown, after: unknown, windows: Windows): Fields {
  if (!isSpeech(before) || !isSpeech(after)) return {}
  const isInside = ({ start, end }: Spoken) => isIn((start + end) / 2, windows)
  const [known, found] = [heard(before, (one) => !isInside(one)), heard(after, isInside)]
  const [words, segments] = [inOrder(known.words, found.words), inOrder(known.segments, found.segments)]
  const speaking_s = segments.reduce((sum, { start, end }) => sum + end - start, 0)
  return {
    words,
    segments,
    text: words.map(({ word }) => word).join(' '),
    word_count: words.length,
    speaking_s,
    wpm: speaking_s > 0 ? (words.length / speaking_s) * 60 : null,
  }
}
