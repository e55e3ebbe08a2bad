/*
 * Renders what the stages found in the picture, one exported function per report section. Each
 * takes all stages, picks out its own, maps the entries to table rows and returns Markdown, or a
 * sentence in italics when there is nothing to show. The functions share no state and do not call
 * each other, so their order is free. Cells must be in the same order as the column names, since
 * rows are plain arrays.
 */
import type { AnalysisStages } from '@/common/analysis'
import {
  duration,
  filled,
  headed,
  list,
  measured,
  number,
  parts,
  percent,
  table,
  text,
  timecode,
} from '../forms'

/**
 * The shared signature lets a caller treat the sections alike, whichever stage they read.
 */
type Body = (stages: AnalysisStages) => string

/**
 * The nested defaults let a missing stage and a missing list both arrive as an empty array.
 */
export const shots: Body = ({ shots: { shots: all = [], agreement } = {} }) => {
  if (all.length === 0)
    return '_No shot boundaries were detected — the clip appears to be a single continuous take._'
  const rows = all.map((shot, index) => {
    // Each detector is named with its verdict, so { a: true, b: false } reads "a✓ b✗".
    const found = Object.entries(shot.detectors ?? {}).map(([name, hit]) => `${name}${hit ? '✓' : '✗'}`)
    // The number in the first column is the position in the list counted from 1. The first shot
    // begins with the file and so needs no detector, which the cell says; a later shot without
    // detector data stays undefined.
    return [
      index + 1,
      timecode(shot.start_s),
      timecode(shot.end_s),
      duration((shot.end_s ?? 0) - (shot.start_s ?? 0)),
      shot.frames,
      shot.detectors ? found.join(' ') : index === 0 ? 'Dateianfang' : undefined,
      text(shot.transition, 'cut'),
      shot.camera_motion,
      number(shot.mean_depth),
      number(shot.quality),
    ]
  })
  const columns = [
    '#',
    'Start',
    'End',
    'Duration',
    'Frames',
    'Detectors',
    'Transition',
    'Camera',
    'Depth',
    'Quality',
  ]
  // An agreement of 0 is a result and is printed; only a missing one drops the sentence.
  return parts(
    table(columns, rows, [200, 'shots']),
    typeof agreement === 'number' &&
      `Detector agreement: **${percent(agreement)}** of boundaries were found by every shot detector that ran.`,
  )
}

export const objects: Body = ({ track, detect }) => {
  // The duration is the span from first to last sighting, with a missing time counted as 0. It can
  // be longer than the time on screen, which has its own column.
  const tracks = (track?.tracks ?? []).map((one) => [
    one.id,
    one.label,
    timecode(one.first_s),
    timecode(one.last_s),
    duration((one.last_s ?? 0) - (one.first_s ?? 0)),
    percent(one.screen_time_fraction),
    number(one.max_confidence),
    percent(one.mean_bbox_area),
  ])
  // A census entry may be just a class name. It is then padded to five cells so that it still fits
  // the five columns.
  const census = (detect?.class_census ?? detect?.classes ?? []).map((one) =>
    typeof one === 'string'
      ? [one, undefined, undefined, undefined, undefined]
      : [one.label, one.detections, one.tracks, timecode(one.first_s), number(one.max_confidence)],
  )
  const engines = detect?.engines?.map(({ id, license }) => `${id}${license ? ` (${license})` : ''}`)
  // The parts are joined before checking for emptiness, so the fallback sentence appears only when
  // all of them are empty. A named detector or a truncated scan is enough to keep it away.
  const found = parts(
    table(
      ['Track', 'Class', 'First seen', 'Last seen', 'Duration', 'Screen time', 'Max conf.', 'Mean area'],
      tracks,
      [150, 'tracks'],
    ),
    headed('Class census', table(['Class', 'Detections', 'Tracks', 'First seen', 'Peak confidence'], census)),
    filled(engines) &&
      `_Detectors: ${list(engines)}, sampled at ${detect?.sample_fps ?? '?'} fps, confidence ≥ ${detect?.min_confidence ?? '?'}._`,
    detect?.truncated && '> ⚠️ Detection stopped early — later footage was not scanned. See the appendix.',
  )
  return found || '_No objects were detected._'
}

/**
 * The fallback relies on table giving something falsy for no rows, as the other sections written
 * as one expression do.
 */
export const people: Body = ({ pose }) =>
  table(
    ['Person', 'First seen', 'Last seen', 'Keypoint coverage', 'Orientation', 'Shots'],
    (pose?.people ?? []).map((one) => [
      one.id,
      timecode(one.first_s),
      timecode(one.last_s),
      percent(one.keypoint_coverage),
      one.orientation,
      list(one.shots),
    ]),
  ) || '_No people were detected._'

export const segmentation: Body = ({ segment }) =>
  table(
    ['Shot', 'Entity', 'Coverage', 'Frames', 'Mask file'],
    (segment?.masks ?? []).map((one) => [one.shot, one.label, percent(one.coverage), one.frames, one.path]),
  ) || '_No masks were produced._'

export const motion: Body = ({ flow }) => {
  const rows = (flow?.per_shot ?? []).map((one) => [
    one.shot,
    timecode(one.start_s),
    one.camera_motion,
    number(one.mean_magnitude),
    measured(one.dominant_angle_deg, 0, '°'),
    number(one.agreement),
  ])
  // Checked before joining, because the line about the method would otherwise stand alone without
  // a table.
  if (rows.length === 0) return '_No motion analysis was produced._'
  const columns = ['Shot', 'Start', 'Camera motion', 'Mean magnitude', 'Dominant angle', 'Agreement']
  return parts(table(columns, rows), flow?.method && `Method: ${flow.method}.`)
}

/**
 * The stage is renamed while destructuring because it has the same name as this function. A
 * subject distance that is not a number is shown as it stands, since only numbers can go through
 * the formatter.
 */
export const depth: Body = ({ depth: found }) =>
  table(
    ['Shot', 'Near', 'Median', 'Far', 'FG/BG split', 'Subject distance', 'Model agreement'],
    (found?.per_shot ?? []).map((one) => [
      one.shot,
      number(one.near),
      number(one.median),
      number(one.far),
      percent(one.foreground_fraction),
      typeof one.subject_distance === 'number' ? number(one.subject_distance) : one.subject_distance,
      number(one.agreement),
    ]),
  ) || '_No depth estimates were produced._'

export const scene: Body = ({ scene: found = {} }) => {
  // The backdrop cell needs a colour; without one the method is left out too. Texts are joined
  // with semicolons because they may contain commas themselves.
  const rows = (found.per_shot ?? []).map((one) => [
    one.shot,
    timecode(one.time_s),
    one.backdrop?.hex && `${one.backdrop.hex} (${one.backdrop.method})`,
    list(one.objects?.map(({ label }) => label)),
    list(
      one.text?.map((written) => written.text),
      '; ',
    ),
    one.caption,
  ])
  if (rows.length === 0) return '_No scene descriptions were produced._'
  // The closing line describes how the stage worked, and a truncated stage adds a pointer to the
  // warnings to it.
  const model = `Model: ${text(found.model)} (${text(found.license)}); one frame per shot, sampled at up to ${text(found.sample_width)} px wide.`
  return parts(
    table(['Shot', 'At', 'Backdrop', 'Objects', 'Text', 'Description'], rows, [200, 'shots']),
    `${model}${found.truncated ? ' Not every shot was described; see the warnings.' : ''}`,
  )
}

export const actions: Body = ({ action }) => {
  const entries = action?.per_shot ?? []
  if (entries.length === 0) return '_No action labels were produced._'
  // One shot becomes several rows: up to five labels and, where present, the consensus. Seven
  // labels with a consensus give six rows, of which only the first carries shot and start. The
  // list in top is used only when labels is missing, not when it is empty, and the limit of 300
  // below counts rows, not shots.
  const rows = entries.flatMap(({ shot, start_s, labels, top, consensus }) => [
    ...(labels ?? top ?? [])
      .slice(0, 5)
      .map(({ label, confidence, model }, index) => [
        ...(index === 0 ? [text(shot), timecode(start_s)] : [' ', ' ']),
        label,
        number(confidence),
        model,
      ]),
    ...(consensus ? [[' ', ' ', `**${consensus}**`, ' ', 'consensus']] : []),
  ])
  return table(['Shot', 'Start', 'Label', 'Confidence', 'Model'], rows, [300, 'rows'])
}

export const writing: Body = ({ ocr: { events = [], unique_text: unique } = {} }) => {
  if (events.length === 0) return '_No on-screen text was found._'
  // The box is rounded to whole numbers for display only; the record keeps its own values.
  const rows = events.map((one) => [
    timecode(one.start_s),
    timecode(one.end_s),
    one.text,
    list(one.alternates, '; '),
    list(one.bbox?.map(Math.round), ','),
    number(one.confidence),
    one.engine,
  ])
  // Stays undefined without a list of unique strings, and filled then drops the heading as well.
  const lines = unique?.map((one) => `- ${text(typeof one === 'string' ? one : one.text)}`)
  return parts(
    table(['Start', 'End', 'Text', 'Alternates', 'Box', 'Confidence', 'Engine'], rows, [200, 'text events']),
    filled(lines) && headed('Unique strings', lines.join('\n')),
  )
}
