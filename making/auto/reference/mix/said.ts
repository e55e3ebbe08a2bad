/*
 * Gets the spoken text out of an analysis record of loosely known shape and words it for a prompt.
 */
import { isRecord, listIn, recordIn, textIn } from '@/common/basics'

export interface Said {
  /** Of the video. */
  name: string
  text: string
}

/**
 * The first place that is neither null nor undefined wins, so an empty list under stages.asr hides
 * the later ones.
 */
const segmentsOf = ({ stages, audio, asr_segments }: Record<string, unknown>): unknown => {
  const asr = isRecord(stages) && isRecord(stages.asr) ? stages.asr.segments : undefined
  return asr ?? (isRecord(audio) ? audio.asr_segments : undefined) ?? asr_segments
}

export function spokenTextOfRecord(record: unknown): string {
  if (!isRecord(record)) return ''
  const segments = segmentsOf(isRecord(record.analysis) ? record.analysis : record)
  // Joins the segments into one line; "Das  Wasser steigt." loses its double space.
  return listIn(segments)
    .map((segment: unknown) => textIn(recordIn(segment).text))
    .filter(Boolean)
    .join(' ')
    .replace(/\s+/g, ' ')
}

export const saidText = (said: readonly Said[]): string =>
  said
    .filter(({ text }) => text)
    .map(({ name, text }) => `Aus dem Video „${name}“ (das wird darin gesagt):\n${text}`)
    .join('\n\n')
