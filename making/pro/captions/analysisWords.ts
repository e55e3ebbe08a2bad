import { isRecord, listIn, recordIn, textIn } from '@/common/basics'
import { inWholeWords } from '@/common/captions'
import type { SpokenWord } from './request'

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
  const { analysis, stages } = recordIn(record)
  const audio = recordIn(recordIn(isRecord(analysis) ? analysis : record).audio)
  const asr = recordIn(recordIn(stages).asr)
  const language = textIn(asr.language ?? audio.language)
  const places = [
    listIn(audio.asr_segments).flatMap((segment) => listIn(recordIn(segment).words)),
    listIn(audio.words),
    listIn(asr.words),
  ]
  const found = places.map((words) => words.flatMap(wordOf)).find((words) => words.length > 0)
  const inOrder = (found ?? []).toSorted((a, b) => a.start - b.start)
  return inWholeWords(inOrder).map((word) => ({ ...word, ...(language && { language }) }))
}
