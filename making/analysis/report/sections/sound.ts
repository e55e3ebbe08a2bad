/*
 * Renders what the stages heard, together with the quality scores. Each exported function takes
 * all stages, reads its own one and returns Markdown or a sentence saying that nothing was found.
 * Small helpers deal with missing numbers before they reach the formatters. Long lists are cut for
 * display, while the counts beside them still come from the full data.
 */
import type { AnalysisStages } from '@/common/analysis'
import {
  duration,
  facts,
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

type Body = (stages: AnalysisStages) => string

/**
 * Lets undefined through, because Math.round would turn it into NaN and hide that the value is
 * missing.
 */
const round = (value: number | undefined) => (value === undefined ? value : Math.round(value))

export const speech: Body = ({ asr = {} }) => {
  const { segments = [] } = asr
  if (segments.length === 0) return '_No speech was detected._'
  // Only a missing confidence drops the bracket; a confidence of 0 is still shown.
  const sure = asr.language_confidence === undefined ? '' : ` (${percent(asr.language_confidence)})`
  // Each segment becomes one paragraph with its times in code style. The speaker is added only
  // where one is known, and missing text becomes empty so that trim has a string to work on.
  const transcript = segments.map(({ start, end, speaker, text: said }) => {
    const times = `\`[${timecode(start, true)} → ${timecode(end, true)}]\``
    return `${times} ${speaker ? `**${speaker}** ` : ''}${text(said, '').trim()}`
  })
  // Lists the first twelve occurrences at most, while the count column keeps the number from the
  // record.
  const fillers = (asr.filler_words ?? []).map(({ word, count, times }) => [
    word,
    count,
    list(times?.slice(0, 12).map((time) => timecode(time, true))),
  ])
  const gaps = (asr.silence_gaps ?? []).map(({ start_s, end_s }) => [
    timecode(start_s),
    timecode(end_s),
    duration((end_s ?? 0) - (start_s ?? 0)),
  ])
  return parts(
    facts([
      ['Language', `${text(asr.language)}${sure}`],
      ['Words', asr.word_count],
      ['Speaking rate', measured(round(asr.wpm), 0, ' wpm')],
      ['Speakers', asr.speakers?.length || undefined],
      ['Model', asr.model],
    ]),
    headed('Transcript', transcript.join('\n\n')),
    headed('Filler words', table(['Word', 'Count', 'Times'], fillers)),
    headed('Silence gaps', table(['Start', 'End', 'Duration'], gaps, [60, 'gaps'])),
  )
}

/**
 * Times are in seconds and the duration in milliseconds, so a word from 1.2 to 1.45 lasts 250 ms.
 */
export const alignment: Body = ({ align }) =>
  table(
    ['Word', 'Start', 'End', 'Duration', 'Score'],
    (align?.words ?? []).map(({ word, start_s, end_s, score }) => [
      word,
      timecode(start_s),
      timecode(end_s),
      measured(((end_s ?? 0) - (start_s ?? 0)) * 1000, 0, ' ms'),
      number(score),
    ]),
    [400, 'words'],
  ) || '_No forced alignment was performed (no reference script was supplied)._'

/**
 * The number of beat times written out before the rest is only counted. With 100 beats, 64 are
 * listed and the line below says that 36 more exist.
 */
const BEATS = 64

/**
 * Tempo, beats and sections decide whether there is music. A key or a loudness value alone does
 * not open the section.
 */
export const music: Body = ({ music: found = {} }) => {
  const { beats = [], sections = [] } = found
  if (typeof found.tempo_bpm !== 'number' && beats.length === 0 && sections.length === 0)
    return '_No musical content was detected — no tempo, beats or sections._'
  // A beat is either a plain time in seconds or an object holding one.
  const times = beats.map((beat) => timecode(typeof beat === 'number' ? beat : beat.time))
  return parts(
    facts([
      ['Tempo', measured(found.tempo_bpm, 1, ' BPM')],
      ['Tempo (librosa)', measured(found.tempo_librosa, 1, ' BPM')],
      ['Time signature', found.time_signature],
      ['Key', found.key],
      ['Beats', beats.length || undefined],
      ['Downbeats', found.downbeats?.length || undefined],
      ['Onset density', measured(found.onset_density, 2, ' /s')],
      ['Integrated loudness', measured(found.lufs, 1, ' LUFS')],
    ]),
    headed('Beat grid', times.slice(0, BEATS).join(' · ')),
    times.length > BEATS && `_… and ${times.length - BEATS} more._`,
    headed(
      'Sections',
      table(
        ['Start', 'End', 'Label'],
        sections.map(({ start_s, end_s, label }) => [timecode(start_s), timecode(end_s), label]),
      ),
    ),
  )
}

/**
 * Averages only the values that exist, so 4, undefined and 6 give 5. Without any it returns
 * undefined, as 0 / 0 would be NaN.
 */
const average = (values: readonly (number | undefined)[]) => {
  const known = values.filter((value) => typeof value === 'number')
  return known.length ? known.reduce((sum, value) => sum + value, 0) / known.length : undefined
}

export const quality: Body = ({ quality: found = {} }) => {
  const { metrics = [], per_frame: frames = [], worst_frames: worst, per_shot: shots } = found
  // A score of 0 counts as set; only undefined and null mean that a metric did not run.
  const isSet = (value: unknown) => value !== undefined && value !== null
  // Returns a list of one row or none, so that it can be spread into the rows below without
  // leaving a gap.
  const scored = (name: string, score: unknown, note: unknown) =>
    isSet(score) ? [[name, number(score), note]] : []
  // A classic metric gets a row only if the run names it among its metrics. Its score is averaged
  // here from the single frames.
  const classic = (['niqe', 'brisque'] as const)
    .filter((name) => metrics.includes(name))
    .map((name) => [
      `${name.toUpperCase()} (normalised)`,
      number(average(frames.map((frame) => frame[name]))),
      'klassisch, lizenzfrei',
    ])
  const range = `${number(found.hyperiqa_min)} / ${number(found.hyperiqa_max)}`
  // Sharpness and brightness are listed even without any metric, so this table has at least two
  // rows. The overall row names the metrics it rests on, or sharpness when there were none.
  const rows = [
    ...classic,
    ...scored('HyperIQA mean', found.hyperiqa_mean, 'gelernt, Forschungslizenz'),
    ...(isSet(found.hyperiqa_mean) ? [['HyperIQA min / max', range, ' ']] : []),
    ...scored('DOVER technical', found.dover_technical, found.dover_technical_note),
    ...scored('DOVER aesthetic', found.dover_aesthetic, found.dover_aesthetic_note),
    ['Sharpness (mean)', number(found.sharpness_mean, 5), 'modellfrei'],
    ['Brightness (mean)', number(found.brightness_mean), 'modellfrei'],
    ...scored('Overall', found.overall, `${text(found.verdict)} — aus ${metrics.join(' + ') || 'sharpness'}`),
  ]
  return parts(
    table(['Metric', 'Score', 'Notes'], rows),
    !filled(metrics) && '_No perceptual metric ran — the scores above are objective measurements only._',
    headed(
      'Per shot',
      table(
        ['Shot', 'HyperIQA', 'Sharpness', 'Frames'],
        (shots ?? []).map((one) => [one.shot, number(one.hyperiqa), number(one.sharpness, 5), one.frames]),
        [200, 'shots'],
      ),
    ),
    headed(
      'Weakest frames',
      table(
        ['Time', 'Score', 'Flags'],
        (worst ?? []).map(({ time_s, score, flags }) => [timecode(time_s), number(score, 4), list(flags)]),
      ),
    ),
  )
}
