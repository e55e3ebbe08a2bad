/*
 * Turns the derived suggestions and the facts of the run into Markdown for the end of the report.
 * The suggestions section hands the whole record to deriveEditorialSuggestions and only lays out
 * what comes back, while the appendix reads the record directly. Both build their blocks first and
 * join them with parts, so a block without content is passed as a falsy value instead of as an
 * empty heading. Neither changes the record.
 */
import type { Vdm2Record } from '@/common/analysis'
import { facts, filled, headed, list, measured, number, parts, table, timecode } from '../forms'
import { deriveEditorialSuggestions } from '../suggestions'

export function suggestions(record: Vdm2Record): string {
  // The shot list gates the whole section: without it not even silence trims are shown, although
  // they come from speech alone.
  if (!filled(record.stages?.shots?.shots))
    return '_Nothing to derive — no shot list. Suggestions join shot boundaries against beats, speech and on-screen text._'
  const found = deriveEditorialSuggestions(record)
  // Three of the derived lists share the shape start, end and reason, so the type of silence_trims
  // stands for all of them here.
  const stretches = (title: string, all: typeof found.silence_trims) => {
    const rows = all.map(({ start_s, end_s, reason }) => [timecode(start_s), timecode(end_s), reason])
    return headed(title, table(['Start', 'End', 'Reason'], rows, [60, 'entries']))
  }
  const cuts = table(
    ['Time', 'Shot', 'Beat offset', 'Confidence'],
    found.cut_points.map((one) => [
      timecode(one.time_s),
      one.shot,
      measured(one.beat_offset_ms, 0, ' ms'),
      number(one.confidence),
    ]),
  )
  // The sentence about cut points is written only together with its table, otherwise it would
  // introduce nothing.
  const written = parts(
    cuts && `**Recommended cut points** — where a shot boundary lands on or near a beat.\n\n${cuts}`,
    stretches('B-roll candidates', found.b_roll_candidates),
    stretches('Caption-safe regions', found.caption_safe_regions),
    stretches('Suggested silence trims', found.silence_trims),
    headed(
      'Best thumbnail frames',
      table(
        ['Time', 'Score', 'Why'],
        found.thumbnail_candidates.map(({ time_s, score, reason }) => [
          timecode(time_s),
          number(score),
          reason,
        ]),
      ),
    ),
  )
  // Reached when shots exist but none of the five lists yielded an entry, for example a clip
  // without beats, speech, text events or usable frames.
  if (!written)
    return '_No suggestions could be derived from the stages that ran — cut points need beats, trims need speech, caption-safe regions need OCR._'
  // These are the amounts that went into the derivation, not the number of suggestions that came
  // out.
  const { shots, beats, speechSegments, ocrEvents } = found.inputs
  return parts(
    written,
    `_Derived from ${shots} shots, ${beats} beats, ${speechSegments} speech segments, ${ocrEvents} text events._`,
  )
}

export function appendix(
  { run = {}, recordVersion, vdm2Version }: Vdm2Record,
  titleOf: (stage: string) => string | undefined,
): string {
  const { stagesCompleted: completed = [], engine, tools } = run
  // A name is looked up in the run's own labels first, then through titleOf, and falls back to the
  // raw stage key. A stage that has a timing but is absent from the completed list counts as
  // failed or skipped.
  const timings = Object.entries(run.timings_s ?? {}).map(([stage, seconds]) => [
    stage,
    run.stageLabels?.[stage] ?? titleOf(stage) ?? stage,
    measured(seconds, 2, 's'),
    completed.includes(stage) ? 'completed' : 'failed / skipped',
  ])
  // With probe, shots and music planned and probe and shots completed, this leaves music. Such a
  // stage can also have a row among the timings if it ran for a while.
  const open = (run.stagesPlanned ?? []).filter((stage) => !completed.includes(stage))
  const warnings = (run.warnings ?? []).map(({ stage, code, message }) => [stage, code, message])
  const models = (run.models ?? []).map((one) => [one.label ?? one.id, one.version, one.task, one.license])
  return parts(
    headed('Stage timings', table(['Stage', 'Name', 'Time', 'Outcome'], timings) || '_No stages ran._'),
    filled(open) && `**Planned but not completed:** ${list(open)}`,
    headed('Warnings', table(['Stage', 'Code', 'Message'], warnings) || '_None._'),
    headed(
      'Environment',
      facts([
        ['VDM2', vdm2Version],
        ['Record version', recordVersion],
        ['Python', engine?.python],
        ['Platform', engine?.platform],
        ['ONNX Runtime', engine?.onnx?.onnxruntime],
        ['Execution provider', engine?.onnx?.device],
        ['Providers available', list(engine?.onnx?.available)],
        ['ffmpeg', tools?.ffmpeg],
        ['ffprobe', tools?.ffprobe],
      ]),
    ),
    headed('Models & licences', table(['Model', 'Version', 'Task', 'Licence'], models)),
    headed(
      'Machine-readable record',
      'Every number in this document, at full precision and without the display caps applied above, is in `vdm2.json` beside this file.',
    ),
  )
}
