/*
 * Reads the readable text out of an analysis and strips spoken words from style data.
 */
import { filterValues, isRecord, mapValues } from '@/common/basics'

export function analysisText(envelope: unknown): string {
  if (!isRecord(envelope)) return ''
  const { analysis, deep_analysis_markdown: own } = envelope
  // The nested text wins, even when it is empty, because `??` passes over null and undefined only.
  const inner = isRecord(analysis) ? analysis.deep_analysis_markdown : undefined
  return String(inner ?? own ?? '')
}

const WORDS = new Set([
  'transcript',
  'text',
  'content',
  'word',
  'words',
  'subject_words',
  'deep_analysis_markdown',
])

/** A style says how a film is cut, never what was said in it. */
export function styleDataWithoutWords(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(styleDataWithoutWords)
  if (!isRecord(value)) return value
  // A listed key goes with everything below it; what stays is searched at every depth, arrays
  // included.
  return mapValues(
    filterValues(value, (_, key) => !WORDS.has(key)),
    styleDataWithoutWords,
  )
}
