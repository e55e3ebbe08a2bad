/*
 * Turns the shots of an analysed film into ReferenceShot records and ranks moments by how many
 * people and how much of a place they show. Two shapes are read: stage results with times in
 * `start_s` and `end_s`, and an analysis with times in `start` and `end`. Both shot builders
 * collect the spans with text once, drop shots without a positive length and test the others
 * against these spans. The two candidate functions share one ranking, which yields midpoints.
 */
import { groupedBy, listIn, rounded } from '@/common/basics'
import { valueAtPath } from '@/common/project'
import { type MeasuredSize, shotSizeFromBoxes } from './boxes'
import { faceMomentsOf } from './faces'
import { frameSizeOf } from './frame'
import { type Loose, listAt, numberAt, recordAt, textAt } from './read'
import { lengthOf } from './turns'
import type { FaceMoment, FaceSample, ReferenceShot, TimeRange } from './types'

type Span = [from: number, to: number]

/**
 * An array counts when an entry is itself non-blank text, a nested array holding some, or an
 * object with a `text`. An object passed directly gives false.
 */
const holdsText = (value: unknown): boolean => {
  if (typeof value === 'string') return value.trim() !== ''
  if (Array.isArray(value)) return value.some((item) => holdsText(item) || textAt(item, 'text') !== '')
  return false
}

/** When there are words in the picture. */
function textTimesOf(record: Loose, analysis: Loose): Span[] {
  const tracks = listAt(analysis, 'text_tracks')
  const fromTracks = tracks
    .filter((track) => textAt(track, 'text') && track.reportable !== false)
    .flatMap((track): Span[] => {
      // A range needs both ends, but a track lacking one still counts through its numeric read
      // times, each a span of no length.
      const [first, last] = [numberAt(track, 'first_read_s'), numberAt(track, 'last_read_s')]
      const times = valueAtPath(track, 'read_times')
      const reads = listIn(times).filter((time) => typeof time === 'number')
      return [
        ...(first !== null && last !== null ? [[first, last] as Span] : []),
        ...reads.map((time): Span => [time, time]),
      ]
    })
  const fromFrames = listAt(analysis, 'ocr_per_frame').flatMap((frame): Span[] => {
    const time = numberAt(frame, 't', 'time', 'time_s')
    const isRead = ['text', 'texts', 'reads', 'detections', 'results'].some((name) => holdsText(frame[name]))
    return time !== null && isRead ? [[time, time]] : []
  })
  const events = listAt(record, 'stages.ocr.events').flatMap((event): Span[] => {
    const start = numberAt(event, 'start_s')
    return start !== null && textAt(event, 'text') ? [[start, numberAt(event, 'end_s') ?? start]] : []
  })
  // Frames stand in only when there are no tracks at all; tracks that were all filtered out don't
  // bring them back.
  return [...(tracks.length > 0 ? fromTracks : fromFrames), ...events]
}

/**
 * With shots 0–2 and 2–4, a read at 2 belongs to the second: 2 < 2 fails for the first, 2 >= 2
 * holds for the next.
 */
const hasText = ({ start, end }: TimeRange, spans: readonly Span[]) =>
  spans.some(([from, to]) => from < end && to >= start)

/** Somebody of whom it is known in which shots they are. */
interface SeenPerson {
  label: string
  shots?: readonly number[]
}

export function referenceShotsFromStages(record: Loose, people: readonly SeenPerson[]): ReferenceShot[] {
  const stages = recordAt(record, 'stages')
  const described = listAt(stages, 'scene.per_shot')
  const spans = textTimesOf(record, {})
  return listAt(stages, 'shots.shots').flatMap((raw, index) => {
    const [start, end] = [numberAt(raw, 'start_s'), numberAt(raw, 'end_s')]
    if (start === null || end === null || end <= start) return []
    // The fallback counts from 1 in the unfiltered list, so a dropped shot doesn't shift the
    // numbers by which scene entries and people refer to shots.
    const number = numberAt(raw, 'index') ?? index + 1
    const shot = described.find((entry) => entry.shot === number)
    const measured: Partial<MeasuredSize> = shot ? shotSizeFromBoxes(stages, shot) : {}
    return [
      {
        start,
        end,
        size: measured.size ?? '',
        sizeFrom: measured.sizeFrom ?? '',
        people: measured.people ?? 0,
        labels: people.filter(({ shots }) => shots?.includes(number)).map(({ label }) => label),
        text: hasText({ start, end }, spans),
      },
    ]
  })
}

function samplesOf(moments: readonly FaceMoment[], width: number, height: number): FaceSample[] {
  // Pixels become shares of the frame, 270 of 1080 giving 0.25. A side of 0 can't be divided by,
  // so the pixels stay.
  const part = (pixels: number, whole: number) => (whole ? rounded(pixels / whole, 3) : pixels)
  return [...groupedBy(moments, ({ t }) => t)]
    .sort(([a], [b]) => a - b)
    .map(([t, group]) => ({
      t,
      faces: Object.fromEntries(group.map(({ id, h }) => [id, part(h, height)])),
      boxes: Object.fromEntries(
        group.map(({ id, x1, y1, x2, y2 }) => [
          id,
          [part(x1, width), part(y1, height), part(x2, width), part(y2, height)] as const,
        ]),
      ),
    }))
}

export function referenceShotsFromAnalysis(analysis: Loose, record: Loose): ReferenceShot[] {
  const { w, h } = frameSizeOf(record, analysis)
  const moments = faceMomentsOf(analysis, { w, h })
  const spans = textTimesOf(record, analysis)
  return listAt(analysis, 'shots').flatMap((raw) => {
    const [start, end] = [numberAt(raw, 'start'), numberAt(raw, 'end')]
    if (start === null || end === null || end <= start) return []
    const frames = samplesOf(
      moments.filter(({ t }) => t >= start && t < end),
      w,
      h,
    )
    // Keeps the tallest height of each face within the shot; the keys then serve as the shot's
    // labels.
    const faces: Record<string, number> = {}
    for (const frame of frames)
      for (const [id, height] of Object.entries(frame.faces)) faces[id] = Math.max(faces[id] ?? 0, height)
    return [
      {
        start,
        end,
        size: textAt(raw, 'size').toUpperCase(),
        labels: Object.keys(faces),
        text: hasText({ start, end }, spans),
        faces,
        frames,
        ...(h > 0 && { frameH: h }),
      },
    ]
  })
}

/**
 * The order is the ranking, and a size that isn't listed, a blank one included, rules a shot out
 * as a candidate.
 */
const WIDE_TO_TIGHT = ['EWS', 'WS', 'FS', 'MWS', 'MLS', 'MS', 'MCU']

/**
 * More people come first, and the wider size only breaks ties: an MS with three people at 4–8 s
 * puts 6 ahead of the middle of any WS with one.
 */
const middles = (candidates: readonly (TimeRange & { size: string; people: number })[]) =>
  candidates
    .filter((shot) => WIDE_TO_TIGHT.includes(shot.size) && lengthOf(shot) > 0)
    .sort((a, b) => b.people - a.people || WIDE_TO_TIGHT.indexOf(a.size) - WIDE_TO_TIGHT.indexOf(b.size))
    .map(({ start, end }) => (start + end) / 2)

/** Moments that show many people and much of a place, the best first. */
export const candidateTimesOfShots = (shots: readonly ReferenceShot[]): number[] =>
  middles(shots.map((shot) => ({ ...shot, people: shot.people ?? 0 })))

export function candidateTimesOfAnalysis(analysis: Loose): number[] {
  const height = numberAt(analysis, 'frame_size.h')
  const moments = faceMomentsOf(analysis, { w: 0, h: 0 })
  return middles(
    listAt(analysis, 'shots').flatMap((raw) => {
      const [start, end] = [numberAt(raw, 'start') ?? 0, numberAt(raw, 'end') ?? 0]
      const faces = moments.filter(({ t }) => t >= start && t < end)
      // A face taller than half the frame, above 540 of 1080, hides the place, so the shot is left
      // out. Without a known height nothing is left out.
      const isFilled = height !== null && faces.some(({ h }) => h > height / 2)
      return isFilled ? [] : [{ start, end, size: textAt(raw, 'size').toUpperCase(), people: faces.length }]
    }),
  )
}
