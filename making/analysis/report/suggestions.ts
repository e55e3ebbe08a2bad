/*
 * Derives editing hints by comparing what separate stages found: shot starts with beats, shots
 * with speech, and on-screen text with the time that was read. Nothing is measured here and the
 * record is not changed. The main function gathers the inputs once, with empty lists for missing
 * stages, and two helpers work out the text-free stretches and the thumbnails. It also returns how
 * many inputs there were, so that a reader can judge the result.
 */
import type { AnalysedShot, Vdm2Record } from '@/common/analysis'
import { someOf } from '@/common/basics'
import { rangesOf } from '../measures/coverage'
import { isHeard } from '../measures/speech'

/**
 * A span in seconds from the start of the clip, with the words shown to the reader as its reason.
 */
interface Stretch {
  start_s: number
  end_s: number
  reason: string
}

const THUMBNAILS = 5

/** Stretches of more than a second between writings; one without any is free as a whole. */
function freeOfWriting(
  events: readonly { start_s?: number; end_s?: number }[],
  [begin, end]: [number, number],
): Stretch[] {
  const free: Stretch[] = []
  // The end of the latest writing so far; everything before it has been dealt with.
  let cursor = begin
  const add = (until: number) => {
    if (until - cursor > 1) free.push({ start_s: cursor, end_s: until, reason: 'kein Bildschirmtext' })
  }
  // The sweep needs the events by start time, and sorting a copy leaves the record alone. In a
  // range from 0 to 10, writings at 2–4 and 3–6 give the free stretches 0–2 and 6–10.
  for (const event of events.toSorted((a, b) => (a.start_s ?? 0) - (b.start_s ?? 0))) {
    // Cut at the end of the range, so that a writing after it cannot stretch the free time beyond.
    add(Math.min(event.start_s ?? 0, end))
    // A short writing inside a longer one must not move the cursor back, hence the maximum.
    cursor = Math.max(cursor, event.end_s ?? 0)
  }
  add(end)
  return free
}

function thumbnails(record: Vdm2Record, shots: readonly AnalysedShot[]) {
  const frames = record.stages?.quality?.per_frame
  if (frames?.length) {
    const sorted = frames.toSorted((a, b) => (b.score ?? 0) - (a.score ?? 0))
    // The score of the last frame that still fits. For 9, 8, 7, 7, 7, 7, 5 it is 7: two frames are
    // better, and three of the four equal ones fill the remaining room.
    const least = sorted[Math.min(THUMBNAILS, sorted.length) - 1]!.score ?? 0
    const better = sorted.filter(({ score }) => (score ?? 0) > least)
    const equal = sorted.filter(({ score }) => (score ?? 0) === least)
    // A sharp film is equally good from its first picture on: those from all over it differ most.
    const room = Math.min(THUMBNAILS - better.length, equal.length)
    return [...better, ...someOf(equal, room)].map(({ time_s = 0, score }) => ({
      time_s,
      score: score ?? null,
      reason: 'höchste Bildqualität',
    }))
  }
  // Without scored frames the middle of each static shot has to do, taken in film order and not
  // ranked.
  return shots
    .filter(({ camera_motion }) => camera_motion === 'static')
    .slice(0, THUMBNAILS)
    .map(({ start_s = 0, end_s = 0 }) => ({
      time_s: (start_s + end_s) / 2,
      score: null,
      reason: 'ruhige Einstellung',
    }))
}

export function deriveEditorialSuggestions(
  record: Vdm2Record,
  { beatToleranceS = 0.12, minSilenceS = 1 } = {},
) {
  const { stages = {}, media } = record
  const shots = stages.shots?.shots ?? []
  const beats = (stages.music?.beats ?? [])
    .map((beat) => (typeof beat === 'number' ? beat : beat.time))
    .filter((beat) => beat !== undefined)
  const segments = stages.asr?.segments ?? []
  // Missing speech segments prove nothing by themselves, so isHeard must hold for the span as
  // well. A segment that merely touches the edge of the shot does not overlap it.
  const isSilent = ({ start_s = 0, end_s = 0 }: AnalysedShot) =>
    isHeard(record, start_s, end_s) &&
    !segments.some(({ start = 0, end = 0 }) => start < end_s && end > start_s)
  // Undefined means there is no text result, so no region is offered. An empty list means that
  // nothing was written, and each range that was read is free.
  const written = stages.ocr?.events
  const read = rangesOf(record, 'ocr') ?? [[0, media?.duration_s ?? 0]]

  // The first shot is skipped because its start is no cut.
  return {
    cut_points: shots.slice(1).flatMap(({ start_s, index }, position) => {
      if (typeof start_s !== 'number') return []
      // Without beats the minimum of nothing is Infinity, which is over the tolerance and drops
      // the cut.
      const distance = Math.min(...beats.map((beat) => Math.abs(beat - start_s)))
      if (distance > beatToleranceS) return []
      // Falls evenly from 1 on the beat to 0 at the tolerance: 0.03 s away with 0.12 allowed gives
      // 0.75.
      const confidence = Math.max(0, 1 - distance / beatToleranceS)
      // Position 0 is the second shot here, so the fallback number starts at 2.
      return [{ time_s: start_s, shot: index ?? position + 2, beat_offset_ms: distance * 1000, confidence }]
    }),
    silence_trims: (stages.asr?.silence_gaps ?? []).flatMap(({ start_s = 0, end_s = 0 }) =>
      end_s - start_s < minSilenceS
        ? []
        : [{ start_s, end_s, reason: `${(end_s - start_s).toFixed(1)}s ohne Sprache` }],
    ),
    b_roll_candidates: shots.filter(isSilent).map(({ start_s = 0, end_s = 0, camera_motion: motion }) => ({
      start_s,
      end_s,
      reason: motion && motion !== 'unknown' ? `keine Sprache · ${motion}` : 'keine Sprache',
    })),
    caption_safe_regions: written ? read.flatMap((range) => freeOfWriting(written, range)) : [],
    thumbnail_candidates: thumbnails(record, shots),
    derived: true,
    inputs: {
      shots: shots.length,
      beats: beats.length,
      speechSegments: segments.length,
      ocrEvents: written?.length ?? 0,
    },
  }
}

export type EditorialSuggestions = ReturnType<typeof deriveEditorialSuggestions>
