import { rounded, sum } from '@/common/basics'
import { fnv1aHash32 } from '@/common/hash'
import { appearancesIn } from './faces'
import { type Loose, listAt, numberAt, textAt } from './read'
import { lengthOf, rangesOf } from './turns'
import type { SpeechTurn, TimeRange, VoiceClip } from './types'

const LONGEST_CLIP = 15
/** A voice that is copied from less sounds like anybody. */
export const MIN_VOICE_SAMPLE_S = 6
const SHORTEST_SOLO = 1
const SHORTEST_FALLBACK = 4

const byStart = (ranges: readonly TimeRange[]) => [...ranges].sort((a, b) => a.start - b.start)

export function voiceClipOfTurns(turns: readonly SpeechTurn[]): VoiceClip | null {
  const ranges = byStart(turns.flatMap(rangesOf).filter((range) => lengthOf(range) > 0))
  if (ranges.length === 0) return null
  const { start, end } = ranges.reduce((best, range) => (lengthOf(range) > lengthOf(best) ? range : best))
  return { start, end, ranges, seconds: rounded(sum(ranges.map(lengthOf)), 2) }
}

interface Segment extends TimeRange {
  speaker: string
}

const segmentOf = (raw: Loose): Segment => ({
  start: numberAt(raw, 'start') ?? 0,
  end: numberAt(raw, 'end') ?? 0,
  speaker: textAt(raw, 'speaker'),
})

const longestFirst = (segments: readonly Segment[]) =>
  segments.filter((one) => lengthOf(one) > 0).sort((a, b) => lengthOf(b) - lengthOf(a))

/** The voice of a face, from where it is known to speak and from where nobody else is seen. */
export function voiceClipForFace(analysis: Loose, face: string): VoiceClip | null {
  const speakers = listAt(analysis, 'audio.speakers.speakers')
  const voicesOf = (isWanted: (id: string) => boolean) =>
    new Set(speakers.filter((one) => isWanted(textAt(one, 'face.id'))).map((one) => textAt(one, 'id')))
  const own = voicesOf((id) => id === face)
  const foreign = voicesOf((id) => id !== '' && id !== face)
  const spoken = listAt(analysis, 'audio.asr_segments').map(segmentOf)
  const tagged = listAt(analysis, 'audio.segments').filter((one) => textAt(one, 'tag') === 'speech')
  const speech = longestFirst(spoken.length > 0 ? spoken : tagged.map(segmentOf))

  const appearances = appearancesIn(analysis)
  const seenIn = ({ start, end }: TimeRange) => appearances.filter(({ t }) => t >= start && t < end)
  const isAlone = (segment: TimeRange) => {
    const seen = seenIn(segment)
    return seen.length > 0 && seen.every(({ id }) => id === face)
  }

  const taken: TimeRange[] = []
  const collected = () => sum(taken.map(lengthOf))
  const take = (segments: readonly TimeRange[]) => {
    for (const { start, end } of segments) {
      const left = LONGEST_CLIP - collected()
      if (left <= 0) break
      if (!taken.some((range) => start < range.end && end > range.start))
        taken.push({ start, end: Math.min(end, start + left) })
    }
  }
  if (own.size > 0) {
    take(longestFirst(spoken).filter(({ speaker }) => own.has(speaker)))
    if (collected() < MIN_VOICE_SAMPLE_S)
      take(
        speech.filter(
          (segment) =>
            lengthOf(segment) >= SHORTEST_SOLO && !foreign.has(segment.speaker) && isAlone(segment),
        ),
      )
  }
  if (taken.length > 0) {
    const ranges = byStart(taken)
    return { start: ranges[0]!.start, end: ranges[0]!.end, ranges, seconds: rounded(collected(), 2) }
  }
  const solo = speech.find(
    (segment) => lengthOf(segment) >= SHORTEST_FALLBACK && isAlone(segment) && seenIn(segment).length >= 2,
  )
  if (!solo) return null
  const range = { start: solo.start, end: Math.min(solo.end, solo.start + LONGEST_CLIP) }
  return { ...range, ranges: [range], seconds: lengthOf(range) }
}

export function referenceVoiceFileName(
  { name = '', sizeBytes, durationS }: { name?: string; sizeBytes?: number; durationS?: number },
  label?: string | null,
  seconds = 0,
  ranges?: readonly TimeRange[] | null,
): string {
  const cut = ranges?.map(({ start, end }) => `${start.toFixed(2)}-${end.toFixed(2)}`).join(',')
  const key = [name, sizeBytes ?? '', durationS ?? '', ...(cut ? [cut] : [])].join('|')
  const person = (label || 'person').replace(/[^A-Za-z0-9]/g, '')
  const length = seconds > 0 ? `_${Math.round(seconds * 10)}ds` : ''
  return `ref_${fnv1aHash32(key).toString(16)}_${person}${length}.wav`
}
