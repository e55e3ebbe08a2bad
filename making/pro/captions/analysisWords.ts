import { isRecord, listIn, textIn } from '@/common/basics'
import type { SpokenWord } from './request'

const member = (value: unknown, name: string): unknown => (isRecord(value) ? value[name] : undefined)

function wordOf(raw: unknown): SpokenWord[] {
  if (!isRecord(raw)) return []
  const text = String(raw.word ?? raw.text ?? '').trim()
  const [start, end] = [raw.start ?? raw.start_s, raw.end ?? raw.end_s].map((time) =>
    time === null || time === '' ? Number.NaN : Number(time),
  ) as [number, number]
  const speaker = String(raw.speaker ?? '').trim()
  if (!text || !Number.isFinite(start) || !Number.isFinite(end) || end < start) return []
  return [{ text, start, end, ...(speaker && { speaker }) }]
}

export function wordsOfAnalysis(record: unknown): SpokenWord[] {
  const inner = member(record, 'analysis')
  const audio = member(isRecord(inner) ? inner : record, 'audio')
  const asr = member(member(record, 'stages'), 'asr')
  const language = textIn(member(asr, 'language') ?? member(audio, 'language'))
  const places = [
    listIn(member(audio, 'asr_segments')).flatMap((segment) => listIn(member(segment, 'words'))),
    listIn(member(audio, 'words')),
    listIn(member(asr, 'words')),
  ]
  const found = places.map((words) => words.flatMap(wordOf)).find((words) => words.length > 0)
  return (found ?? [])
    .map((word) => ({ ...word, ...(language && { language }) }))
    .sort((a, b) => a.start - b.start)
}
