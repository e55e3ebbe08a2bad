import type { TranscriptWord } from '@/common/captions'
import type { AudioVerdict } from '@/common/media'
import { estimateSpeechSeconds } from '@/making/script'

/** When each word is heard, for voices that don't tell: by its length and the pauses after it, between the silences. */
export function estimateWordTimes(
  text: string,
  { durationS, leadingSilenceS, trailingSilenceS }: AudioVerdict,
  language: string,
): TranscriptWord[] {
  const words = text.split(/\s+/).filter(Boolean)
  const weights = words.map((word) => estimateSpeechSeconds(`${word}_`, { language }))
  // The last one's pause is the silence at the end.
  const last = words.at(-1)?.replace(/[.!?…,;:]+$/, '') ?? ''
  weights[weights.length - 1] = estimateSpeechSeconds(`${last}_`, { language })
  const total = weights.reduce((sum, weight) => sum + weight, 0)
  const heardS = Math.max(0, durationS - leadingSilenceS - trailingSilenceS)
  let at = leadingSilenceS
  return words.map((word, index) => {
    const start = at
    at += (heardS * weights[index]!) / total
    return { text: word, start: Math.round(start * 1000), end: Math.round(at * 1000) }
  })
}
