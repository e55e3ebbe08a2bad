/*
 * Measures the style of a reference film in numbers: shot lengths, cuts, camera, colour, text,
 * speech and music. The exported function settles on one list of shots and a duration, then lets a
 * helper measure each of the more involved parts. A part without data comes back as null or as an
 * empty list, so the rest can still be used. Text and speech are set against the seconds their
 * stage covered, where the record tells them, because a film may have been read or heard only in
 * parts.
 */
import { groupedBy, median, rounded, sum } from '@/common/basics'
import { valueAtPath } from '@/common/project'
import type { ReferenceStyleMeasure } from '../../records'
import { type Loose, listAt, numberAt, numbersAt, readRecord, recordAt, textAt } from '../read'

/**
 * With fewer shots the median and the cut rate stay null, while the count and the single lengths
 * are still reported.
 */
const FEWEST_SHOTS = 3

function shotsOf(record: Loose, analysis: Loose) {
  const staged = listAt(record, 'stages.shots.shots').map((shot) => ({
    start: numberAt(shot, 'start_s') ?? 0,
    end: numberAt(shot, 'end_s') ?? 0,
    move: textAt(shot, 'camera_motion'),
    grade: textAt(shot, 'grade'),
  }))
  const analysed = listAt(analysis, 'shots').map((shot) => ({
    start: numberAt(shot, 'start') ?? 0,
    end: numberAt(shot, 'end') ?? 0,
    move: textAt(shot, 'camera_move'),
    grade: textAt(shot, 'color.grade'),
  }))
  const times = numbersAt(analysis, 'scene_times')
  // Neighbouring times bound a shot, so 0, 2, 5, 6 give 0–2, 2–5 and 5–6. `index` counts in the
  // sliced list, which makes `times[index]` the time just before `end`.
  const between = times.slice(1).map((end, index) => ({ start: times[index]!, end, move: '', grade: '' }))
  // The sources are alternatives in order of preference, never mixed. Shots without a positive
  // length are removed only after one is chosen.
  const found = [staged, analysed, between].find((shots) => shots.length > 0) ?? []
  return found.filter(({ start, end }) => end > start)
}

function cameraMixOf(record: Loose, shots: ReturnType<typeof shotsOf>): ReferenceStyleMeasure['cameraMix'] {
  const flow = listAt(record, 'stages.flow.per_shot').map((shot) => ({
    move: textAt(shot, 'camera_motion'),
    seconds: (numberAt(shot, 'end_s') ?? 0) - (numberAt(shot, 'start_s') ?? 0),
  }))
  // Flow results replace the moves of the shots altogether as soon as there are any. Entries
  // without a named move are left out of the whole as well, so 6 s of pan, 2 s static and 2 s
  // unnamed give 0.75 and 0.25.
  const moves = (
    flow.length > 0 ? flow : shots.map(({ move, start, end }) => ({ move, seconds: end - start }))
  )
    .filter(({ move }) => move)
    .map(({ move, seconds }) => ({ move, seconds: Math.max(0, seconds) }))
  const all = sum(moves.map(({ seconds }) => seconds))
  return [...groupedBy(moves, ({ move }) => move)]
    .map(([move, entries]) => ({
      move,
      share: all > 0 ? rounded(sum(entries.map(({ seconds }) => seconds)) / all, 2) : 0,
    }))
    .sort((a, b) => b.share - a.share)
}

/** Seconds of the film that a stage looked at: how often something comes is told by these alone. */
function secondsSeen(record: Loose, stage: string, duration: number): number {
  // Ranges 0–20 and 50–60 add up to 30 seconds; without ranges the whole duration counts as seen.
  const ranges = valueAtPath(record, `run.stageCoverage.${stage}.ranges`)
  return Array.isArray(ranges) ? sum(ranges.map(([from, to]) => to - from)) : duration
}

/**
 * The width assumed when the record doesn't say how wide the sampled pictures were.
 */
const READ_AT = 1280

/** How high the pictures were in which writing was read: large ones are made smaller for it. */
function readHeight(record: Loose, width: number | null, height: number | null): number | null {
  const widest = numberAt(record, 'stages.ocr.sample_width') ?? READ_AT
  // Boxes are in pixels of the reduced picture, so the height has to shrink with the width: 1920 ×
  // 1080 read at 1280 gives 720. A narrower film keeps its own height.
  return height && width && width > widest ? (height * widest) / width : height
}

/**
 * The order settles ties: sorting is stable, so of two equally frequent places the one listed
 * earlier wins.
 */
const PLACEMENTS = ['oben', 'mitte', 'unten'] as const

function textOf(record: Loose, height: number | null, seconds: number): ReferenceStyleMeasure['text'] {
  // An event without a confidence counts as certain. Texts of one or two characters are dropped.
  const events = listAt(record, 'stages.ocr.events').filter(
    (event) => (numberAt(event, 'confidence') ?? 1) >= 0.6 && textAt(event, 'text').length > 2,
  )
  if (events.length === 0) return null
  const places = height
    ? events.flatMap((event) => {
        // Only the second and fourth numbers matter, the upper and lower edge. An event without
        // them still counts as an event, but says nothing about placement.
        const [, top, , bottom] = numbersAt(event, 'bbox')
        if (top === undefined || bottom === undefined) return []
        const centre = (top + bottom) / 2 / height
        return centre < 0.33 ? 'oben' : centre > 0.66 ? 'unten' : 'mitte'
      })
    : []
  const countOf = (place: string) => places.filter((other) => other === place).length
  const [placement] = [...PLACEMENTS].sort((a, b) => countOf(b) - countOf(a))
  return {
    events: events.length,
    perMinute: seconds > 0 ? rounded(events.length / (seconds / 60), 1) : null,
    placement: places.length > 0 ? placement! : null,
    samples: [...new Set(events.map((event) => textAt(event, 'text')))].slice(0, 5),
  }
}

function speechOf(record: Loose, seconds: number): ReferenceStyleMeasure['speech'] {
  const wpm = numberAt(record, 'stages.asr.wpm')
  // A rate of 0 is treated like a missing one: there is no speech to measure.
  if (!wpm) return null
  const speaking = numberAt(record, 'stages.asr.speaking_s')
  const gaps = listAt(record, 'stages.asr.silence_gaps').map(
    (gap) => (numberAt(gap, 'end_s') ?? 0) - (numberAt(gap, 'start_s') ?? 0),
  )
  return {
    wpm: Math.round(wpm),
    speakingShare: speaking !== null && seconds > 0 ? rounded(speaking / seconds, 2) : null,
    medianPauseS: gaps.length > 0 ? rounded(median(gaps), 1) : null,
  }
}

function musicOf(record: Loose, analysis: Loose): ReferenceStyleMeasure['music'] {
  const staged = recordAt(record, 'stages.music')
  const stagedTempo = numberAt(staged, 'tempo_bpm')
  // A missing or zero tempo here sends the search on to the spans of the analysis.
  if (stagedTempo) {
    const sections = valueAtPath(staged, 'sections')
    return {
      tempoBpm: Math.round(stagedTempo),
      key: textAt(staged, 'key') || null,
      sections: Array.isArray(sections) ? sections.length : null,
    }
  }
  const spans = listAt(analysis, 'audio.music.spans')
  const lengthOf = (span: Loose) => (numberAt(span, 'end') ?? 0) - (numberAt(span, 'start') ?? 0)
  // The longest span speaks for the whole film, and its own tempo goes before the general one.
  // Without spans the general tempo isn't used either. The copy keeps the sort from reordering
  // `spans`.
  const [longest] = [...spans].sort((a, b) => lengthOf(b) - lengthOf(a))
  const tempo =
    longest && (numberAt(longest, 'profile.bpm', 'bpm') ?? numberAt(analysis, 'audio.rhythm.tempo'))
  if (!tempo) return null
  return { tempoBpm: Math.round(tempo), key: textAt(longest, 'profile.key') || null, sections: spans.length }
}

/** How a film is cut, moved, coloured and scored, in numbers; null when nothing could be measured. */
export function measureReferenceStyle(value: unknown): ReferenceStyleMeasure | null {
  const record = readRecord(value)
  if (!record) return null
  // A record without an `analysis` key is taken to be the analysis itself.
  const analysis = 'analysis' in record ? recordAt(record, 'analysis') : record
  const shots = shotsOf(record, analysis)
  // As a last resort the film ends where its last shot ends, so cut times alone still give a
  // duration.
  const duration =
    numberAt(record, 'media.duration_s', 'analysis.duration_s', 'duration_s') ?? shots.at(-1)?.end ?? 0
  const width = numberAt(record, 'media.width', 'media.video.width')
  const height = numberAt(record, 'media.height', 'media.video.height')
  const shotSeconds = shots.map(({ start, end }) => rounded(end - start, 1))
  const cutsMeasured = shots.length >= FEWEST_SHOTS
  const [firstColour] = listAt(record, 'stages.color.per_shot')
  const clipColour = valueAtPath(record, 'stages.color.clip')
  // Colour measured over the clip is preferred; otherwise the first shot's values stand for the
  // film.
  const colour = clipColour ? recordAt(record, 'stages.color.clip') : (firstColour ?? {})
  // Cuts lie between shots, hence one fewer: five shots in 11.5 s have four cuts, 4 / (11.5 / 60)
  // = 20.9 a minute.
  const measure: ReferenceStyleMeasure = {
    durationS: rounded(duration, 1),
    width: width && Math.round(width),
    height: height && Math.round(height),
    shotCount: shots.length,
    shotSeconds,
    medianShotS: cutsMeasured ? rounded(median(shotSeconds), 1) : null,
    cutsPerMinute: cutsMeasured && duration > 0 ? rounded((shots.length - 1) / (duration / 60), 1) : null,
    cutsMeasured,
    cameraMix: cameraMixOf(record, shots),
    grade: textAt(colour, 'grade') || shots.find(({ grade }) => grade)?.grade || null,
    brightness: numberAt(colour, 'brightness'),
    contrast: numberAt(colour, 'contrast'),
    warmth: numberAt(colour, 'warmth'),
    text: textOf(record, readHeight(record, width, height), secondsSeen(record, 'ocr', duration)),
    speech: speechOf(record, secondsSeen(record, 'asr', duration)),
    music: musicOf(record, analysis),
  }
  // Duration, frame size, colour or speech alone don't make a style, so a record with nothing else
  // gives null.
  const isMeasured = shots.length > 0 || measure.cameraMix.length > 0 || measure.text || measure.music
  return isMeasured ? measure : null
}
