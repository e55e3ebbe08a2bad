import { rounded } from '@/common/basics'
import type { VideoForm } from '../kinds'
import type { ClipEngine } from '../records'
import { maxLineClipSeconds, speechBudget } from '../timing'

/** A word with its blank, in spoken text. */
const CHARS_PER_WORD = 5.7
const SENTENCE_PAUSE = 0.3
const SCENE_PAUSE = 0.9

export type WordBudget = ReturnType<typeof proseWordBudget>

interface BudgetOptions {
  language?: string
  sceneCount?: number
  engine?: ClipEngine | null
  form?: Pick<VideoForm, 'maxLineSeconds'> | null
}

/** How many words fill a length when each sentence is one clip and there is air between them. */
export function proseWordBudget(
  targetSeconds: number,
  { language = 'de', sceneCount = 3, engine = null, form = null }: BudgetOptions = {},
) {
  const { speakingSeconds, targetChars } = speechBudget(targetSeconds, { language })
  const longestLine = Math.min(maxLineClipSeconds(engine), form?.maxLineSeconds ?? Number.POSITIVE_INFINITY)
  const sentences = Math.max(sceneCount, Math.round(speakingSeconds / longestLine))
  const pauses = SENTENCE_PAUSE * sentences + SCENE_PAUSE * (sceneCount - 1)
  const speechSeconds = Math.max(0, speakingSeconds - pauses)
  const charsPerSecond = targetChars / Math.max(1, speakingSeconds)
  const words = Math.max(20, Math.round((speechSeconds * charsPerSecond) / CHARS_PER_WORD))
  return {
    words,
    sentences,
    wordsPerSentence: Math.max(6, Math.round(words / sentences)),
    speechSeconds: rounded(speechSeconds, 1),
  }
}
