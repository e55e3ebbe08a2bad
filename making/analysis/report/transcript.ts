/*
 * Builds numbered subtitle cues from the speech segments, in one of two formats that differ in
 * header and decimal mark.
 */
import type { Vdm2Record } from '@/common/analysis'
import { captionTime } from '@/common/captions'

/** What was said as subtitles; empty where nobody spoke. */
export function buildTranscriptFile(record: Vdm2Record, format: 'srt' | 'vtt' = 'srt'): string {
  const segments = record.stages?.asr?.segments ?? []
  if (segments.length === 0) return ''
  const time = (seconds = 0) => captionTime(Math.round(seconds * 1000), format === 'srt' ? ',' : '.')
  // The empty string ends each cue with a blank line, which both formats need between cues.
  const cues = segments.flatMap(({ start, start_s, end, end_s, text = '' }, index) => [
    String(index + 1),
    `${time(start ?? start_s)} --> ${time(end ?? end_s)}`,
    text.trim(),
    '',
  ])
  return [...(format === 'vtt' ? ['WEBVTT', ''] : []), ...cues].join('\n')
}
