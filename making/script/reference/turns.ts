import { type Loose, listAt, memberAt, numberAt, textAt } from './read'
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
  const assigned = memberAt(record, 'stages.speakers.segment_speaker')
  const speakers: unknown[] = Array.isArray(assigned) ? assigned : []
  return (analysed ?? listAt(record, 'stages.asr.segments')).map((segment, index) => ({
    start: numberAt(segment, 'start') ?? 0,
    end: numberAt(segment, 'end') ?? 0,
    text: textAt(segment, 'text'),
    speaker: textAt(segment, 'speaker') || (analysed ? '' : String(speakers[index] ?? '')) || null,
  }))
}

/** The speech of a film, one turn for as long as the same person goes on. */
export function speechTurnsOf(record: Loose, analysis: Loose): SpeechTurn[] {
  const turns: SpeechTurn[] = []
  for (const { start, end, text, speaker } of segmentsOf(record, analysis)) {
    if (!text) continue
    const last = turns.at(-1)
    if (last && speaker && last.speaker === speaker) {
      last.text = `${last.text} ${text}`
      last.end = end
      stretches.get(last)!.push({ start, end })
      continue
    }
    const turn: SpeechTurn = { speaker, start, end, text }
    stretches.set(turn, [{ start, end }])
    turns.push(turn)
  }
  return turns
}

export const lengthOf = ({ start, end }: TimeRange): number => end - start

export const longestRange = (turn: SpeechTurn): TimeRange =>
  rangesOf(turn).reduce((best, range) => (lengthOf(range) > lengthOf(best) ? range : best))
