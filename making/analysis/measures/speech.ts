/*
 * Reads the transcription stage of a record: the spoken segments, the pauses between words, and
 * the wording for what is said during a stretch of seconds. Segments and pauses go through the
 * same overlap test, and speech wins where a stretch holds both. That nothing was said is only
 * stated if the stretch was listened to or the media has no audio.
 */
import type { Vdm2Record } from '@/common/analysis'
import { isNumber } from '@/common/basics'
import { wasLookedAt } from './coverage'

export const speechSegments = ({ stages }: Vdm2Record): { start: number; end: number; text: string }[] =>
  (stages?.asr?.segments ?? []).flatMap(({ start, start_s, end, end_s, text }) => {
    // The fields ending in _s win where both are there. A segment without two numeric ends is
    // dropped, while one without text stays with an empty string.
    const [from, to] = [start_s ?? start, end_s ?? end]
    return isNumber(from) && isNumber(to) ? [{ start: from, end: to, text: text?.trim() ?? '' }] : []
  })

/** Whether somebody listened for speech in all of a stretch, or there is nothing to hear. */
export const isHeard = (record: Vdm2Record, from?: number, to?: number): boolean =>
  record.media?.has_audio === false || wasLookedAt(record, 'asr', from, to)

/** Pauses between words; where nobody speaks there are none. */
export const wordGaps = ({ stages }: Vdm2Record): { start: number; end: number }[] =>
  stages?.asr?.word_count
    ? (stages.asr.silence_gaps ?? []).flatMap(({ start_s, end_s }) =>
        isNumber(start_s) && isNumber(end_s) ? [{ start: start_s, end: end_s }] : [],
      )
    : []

/**
 * Ends that only touch do not overlap: a segment from 4 to 6 is not during 6 to 8.
 */
const during =
  (start: number, end: number) =>
  (one: { start: number; end: number }): boolean =>
    one.start < end && one.end > start

export function speechOrSilenceIn(
  record: Vdm2Record,
  start: number,
  end: number,
): 'speech' | 'silence' | null {
  if (speechSegments(record).some(during(start, end))) return 'speech'
  return wordGaps(record).some(during(start, end)) ? 'silence' : null
}

const QUOTED_WORDS = 20

export function speechWhileOnScreen(
  record: Vdm2Record,
  { start_s = 0, end_s = 0 }: { start_s?: number; end_s?: number },
): string {
  const segments = speechSegments(record)
  const heard = segments.filter(during(start_s, end_s))
  if (heard.length === 0 && !isHeard(record, start_s, end_s)) return 'not measured'
  // The claim is about the whole video, so isHeard is asked without a range.
  if (segments.length === 0 && isHeard(record)) return 'no speech was transcribed anywhere in this video'
  if (heard.length === 0) return 'no speech was transcribed while it is on screen'
  const words = heard.flatMap(({ text }) => text.split(/\s+/)).filter(Boolean)
  const rest = words.length > QUOTED_WORDS ? '…' : ''
  return `"${words.slice(0, QUOTED_WORDS).join(' ')}${rest}" is spoken while it is up`
}
