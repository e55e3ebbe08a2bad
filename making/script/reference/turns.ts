import { inRuns, listIn } from '@/common/basics'
import { valueAtPath } from '@/common/project'
import { type Loose, listAt, numberAt, textAt } from './read'
import type { SpeechTurn, TimeRange } from './types'

// The single stretches of speech that a turn was joined from.
const stretches = new WeakMap<SpeechTurn, TimeRange[]>()

export const rangesOf = (turn: SpeechTurn): TimeRange[] =>
  stretches.get(turn) ?? [{ start: turn.start, end: turn.end }]

function segmentsOf(
  record: Loose,
  analysis: Loose,
): (TimeRange & { speaker: string | null; text: string })[] {
  const analysed = [
    listAt(analysis, 'audio.asr_segments'),
    listAt(analysis, 'audio.transcript_segments'),
  ].find((segments) => segments.length > 0)
  const speakers = listIn(valueAtPath(record, 'stages.speakers.segment_speaker'))
  return (analysed ?? listAt(record, 'stages.asr.segments')).map((segment, index) => ({
    start: numberAt(segment, 'start') ?? 0,
    end: numberAt(segment, 'end') ?? 0,
    text: textAt(segment, 'text'),
    speaker: textAt(segment, 'speaker') || (analysed ? '' : String(speakers[index] ?? '')) || null,
  }))
}

/** The speech of a film, one turn for as long as the same person goes on. */
export function speechTurnsOf(record: Loose, analysis: Loose): SpeechTurn[] {
  const spoken = segmentsOf(record, analysis).filter(({ text }) => text)
  const runs = inRuns(spoken, ([first], { speaker }) => speaker !== null && first!.speaker === speaker)
  return runs.map((run) => {
    const { speaker, start } = run[0]!
    const text = run.map((segment) => segment.text).join(' ')
    const turn: SpeechTurn = { speaker, start, end: run.at(-1)!.end, text }
    stretches.set(
      turn,
      run.map((segment) => ({ start: segment.start, end: segment.end })),
    )
    return turn
  })
}

export const lengthOf = ({ start, end }: TimeRange): number => end - start

export const longestRange = (turn: SpeechTurn): TimeRange =>
  rangesOf(turn).reduce((best, range) => (lengthOf(range) > lengthOf(best) ? range : best))
