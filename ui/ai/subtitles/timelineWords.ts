import { inRuns } from '@/common/basics'
import { type Transcript, type TranscriptWord, utterancesOf } from '@/common/captions'
import type { SpokenSound } from './spokenSound'

type Placed = TranscriptWord & { section: number }

/** Brings words from the times of the sound that was sent to those of the timeline, in its order. */
export function wordsOnTimeline(
  transcript: Transcript,
  { placeOf }: Pick<SpokenSound, 'placeOf'>,
): Pick<Transcript, 'words' | 'utterances'> {
  const place = (word: TranscriptWord): Placed[] => {
    const start = placeOf(word.start / 1000)
    if (!start) return []
    const end = placeOf(word.end / 1000)
    const until = end?.section === start.section ? Math.max(start.time, end.time) : start.time
    return [{ ...word, start: start.time * 1000, end: until * 1000, section: start.section }]
  }
  const runs = utterancesOf(transcript).flatMap((utterance) => {
    const placed = (utterance.words ?? []).flatMap(place).sort((one, other) => one.start - other.start)
    return inRuns(placed, ([first], { section }) => first!.section === section)
  })
  runs.sort((one, other) => one[0]!.start - other[0]!.start)
  // Nobody's sentence goes on in another clip.
  if (transcript.utterances?.length || runs.length > 1)
    return { utterances: runs.map((run) => ({ words: run })) }
  return { words: runs[0] ?? [] }
}
