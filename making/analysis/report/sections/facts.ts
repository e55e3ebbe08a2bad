/*
 * Writes the opening of the report: a list of facts about the file and the run, then a short
 * summary in sentences. Both read the same record and expect gaps in it, since a stage that did
 * not run leaves its part undefined. The fact list passes missing values on to the formatters,
 * whereas the summary leaves out the sentence or clause concerned.
 */
import type { Vdm2Record } from '@/common/analysis'
import { count, duration, facts, filled, list, measured, number, parts, size, text, timecode } from '../forms'

function pictureRows({ video = {} }: NonNullable<Vdm2Record['media']>) {
  // Missing colour fields are dropped before joining, so two known values give "a / b" without a
  // dangling separator.
  const colours = [video.color_space, video.color_primaries, video.color_transfer].filter(Boolean)
  return [
    ['Video', `${text(video.codec)} ${text(video.profile)}`.trim()],
    ['Resolution', video.width && video.height ? `${video.width} × ${video.height}` : undefined],
    ['Frame rate', video.fps ? `${video.fps} fps` : undefined],
    ['Frames', video.frames],
    ['Pixel format', video.pix_fmt],
    ['Colour', colours.join(' / ')],
    ['Rotation', `${video.display_rotation || 0}°`],
  ]
}

export function header({ source, media = {}, options, run, createdAt, vdm2Version }: Vdm2Record): string {
  const { audio = {} } = media
  // Built even for a silent file, but shown only where has_audio is set.
  const sound = `${text(audio.codec)} · ${text(audio.channels)} ch · ${text(audio.sample_rate)} Hz`
  // The bitrate is divided only when present, because undefined / 1e6 would be NaN; 5400000 bits
  // per second become 5.4. Rows that depend on a condition are spread in as a list, which is empty
  // when the run was not cancelled.
  return facts([
    ['File', source?.filename],
    ['Path', source?.path],
    ['SHA-256', source?.sha256],
    ['Size', size(media.bytes)],
    ['Container', media.container],
    ['Duration', `${duration(media.duration_s)} (${timecode(media.duration_s)})`],
    ['Overall bitrate', measured(media.bitrate_bps && media.bitrate_bps / 1e6, 2, ' Mb/s')],
    ...(media.has_video ? pictureRows(media) : [['Video', 'none']]),
    ['Audio', media.has_audio ? sound : 'none'],
    ['Preset', options?.preset],
    ['Analysed', createdAt],
    ['Elapsed', duration(run?.elapsed_s)],
    ['VDM2 version', vdm2Version],
    ['Compute', run?.engine?.onnx?.device],
    ...(run?.cancelled ? [['⚠ Status', 'Cancelled — this document is partial']] : []),
  ])
}

export function summary({ source, media, stages = {}, run }: Vdm2Record): string {
  const { shots, detect, asr, music, quality } = stages
  const { width, height, fps } = media?.video ?? {}
  const length = media?.duration_s
  const amount = shots?.shots?.length ?? 0
  const census = detect?.class_census ?? detect?.classes ?? []
  // The first five labels are taken in the order the record holds them; nothing is sorted here. An
  // entry may be a bare label or an object carrying one.
  const labels = census.slice(0, 5).map((one) => (typeof one === 'string' ? one : one.label))
  const warnings = run?.warnings?.length ?? 0
  // Tests the type and not truthiness, so that a measured 0 is still reported.
  const isNumber = (value: unknown): value is number => typeof value === 'number'
  // Every entry is either a finished sentence or something falsy that is filtered out before
  // joining, which avoids stray spaces. The average needs a known length: 90 seconds in 30 shots
  // give 3 seconds each.
  const sentences = [
    `**${text(source?.filename)}** runs ${duration(length)}${width ? ` at ${width}×${height}, ${fps} fps` : ''}.`,
    amount > 0 &&
      `It is cut into **${count(amount, 'shot')}**${length ? `, averaging ${duration(length / amount)} each` : ''}.`,
    filled(labels) && `Dominant subjects: ${list(labels)}.`,
    asr?.language &&
      `Speech is in **${asr.language}**${isNumber(asr.word_count) ? `, ${asr.word_count} words` : ''}${isNumber(asr.wpm) ? ` at ${Math.round(asr.wpm)} wpm` : ''}.`,
    isNumber(music?.tempo_bpm) && `Tempo is around **${Math.round(music.tempo_bpm)} BPM**.`,
    isNumber(quality?.overall) &&
      `Overall quality scores **${number(quality.overall)}**${quality.verdict ? ` (${quality.verdict})` : ''}.`,
  ]
  const done = `${count(run?.stagesCompleted?.length ?? 0, 'stage')} completed`
  const trouble = warnings > 0 ? `, ${count(warnings, 'warning')} — see the appendix` : ' with no warnings'
  return parts(sentences.filter(Boolean).join(' '), `${done}${trouble}.`)
}
